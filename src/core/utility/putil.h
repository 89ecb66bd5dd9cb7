#pragma once
#include "core/utility/putil_dump.h"
#include "core/utility/putil_files.h"
#include "core/utility/putil_fonts.h"
#include "core/utility/putil_memory.h"
#include "core/utility/putil_objects.h"
#include "core/utility/putil_projection.h"
#include "core/utility/putil_state.h"
#include "core/utility/putil_texts.h"

/// The utility class that the whole client and its scripts share: state, files, texts, and short ways to scene objects.
/// It is put together from the classes above, one for each concern; each has a description of its own in its source
/// file. A header that needs only one of them includes that one.
/// Threads: main thread.
/// Example: PUtil::SaveStringToFile(PUtil::Format("{0}/version.json", folder), text);
namespace ZQ::Utility {

class PUtil : public PUtilState,
              public PUtilFiles,
              public PUtilTexts,
              public PUtilObjects,
              public PUtilProjection,
              public PUtilMemory,
              public PUtilFonts,
              public PUtilDump {};

}  // namespace ZQ::Utility
