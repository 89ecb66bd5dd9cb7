#include "engine/base/files.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <utility>

#include "engine/base/text.h"

namespace engine {
namespace {
// The result points into `path`, so it lasts only as long as that string. Functions that go on to
// cut or extend the path copy it first.
const char* PlainPath(const std::string& path) {
    // "file:////abs" has two more slashes than a path needs; the system reads several as one.
    return path.c_str() + (path.starts_with("file://") ? 7 : 0);
}

// Owns one descriptor; -1 means none. Moving hands it over, and the declared move constructor
// rules out copies, which would close the same number twice.
struct OpenFile {
    int handle;
    explicit OpenFile(int handle) : handle(handle) {}
    OpenFile(OpenFile&& other) noexcept : handle(std::exchange(other.handle, -1)) {}
    ~OpenFile() {
        // A successful or failed close may change `errno`, and callers read it after this object
        // has gone.
        int error = errno;
        if (handle >= 0) ::close(handle);
        errno = error;
    }
    bool Close() {
        // The handle is forgotten before closing, so the destructor can't close the number again
        // after another thread has been given it.
        int closing = handle;
        handle = -1;
        return ::close(closing) == 0;
    }
};

bool WriteAll(int handle, std::string_view data) {
    while (!data.empty()) {
        // The system may take less than it was offered, so the rest is offered again: of 100 bytes
        // with 60 taken, the next round writes 40.
        ssize_t written = ::write(handle, data.data(), std::min<size_t>(data.size(), 1 << 30));
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) return false;
        data.remove_prefix(size_t(written));
    }
    return true;
}

// A rename changes the folder and not the file, so syncing the file alone wouldn't keep the new
// name through a power cut.
void FlushFolder(const std::string& path) {  // makes the rename itself last
    std::string folder = FolderOf(path);
    OpenFile file{::open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)};
    if (file.handle >= 0) ::fsync(file.handle);
}

// An empty "<path>.unfinished", which no other thread or process writes as long as it is open. It has one name, so that
// what a killed program left behind is used up by the next write.
OpenFile Neighbour(const std::string& name, mode_t mode) {
    for (;;) {
        // Opened without `O_TRUNC`, because another writer may be filling this very file; it is
        // emptied only once the lock is held.
        OpenFile file{::open(name.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, mode)};
        if (file.handle < 0) return file;
        // The lock belongs to this one opening of the file, so it keeps out other threads of the
        // same program as well as other processes.
        while (::flock(file.handle, LOCK_EX) != 0 && errno == EINTR) {
        }
        struct stat mine, there;  // the lock's last holder has moved the file into its place
        // While this thread waited, the name may have been renamed away, removed or made anew.
        // Going on with the old handle would empty the finished file, so it is closed and the name
        // opened again.
        if (::stat(name.c_str(), &there) != 0 || ::fstat(file.handle, &mine) != 0 || mine.st_ino != there.st_ino)
            continue;
        if (::ftruncate(file.handle, 0) != 0) file.Close();
        return file;
    }
}

// Writes `path` through a neighbour that `fill` fills; no reader ever sees half of it.
template <class Fill>
bool ReplaceFile(const std::string& path, bool flush, Fill fill) {
    struct stat old;
    // The new file asks for the permission bits of the one it replaces, or 0644 when there is
    // none; the process's umask may still clear some.
    mode_t mode = ::stat(path.c_str(), &old) == 0 ? old.st_mode & 0777 : 0644;
    if (std::string folder = FolderOf(path); !folder.empty() && !MakeFolders(folder)) return false;
    std::string beside = path + ".unfinished";
    OpenFile file = Neighbour(beside, mode);
    if (file.handle < 0) return false;
    // Some disks tell of a failed write only when a handle is closed; the lock must outlive the move.
    auto arrived = [&] {
        // Closing a duplicate brings out such a late error, while the original handle stays open
        // and keeps the lock.
        int copy = ::dup(file.handle);
        return copy >= 0 && ::close(copy) == 0;
    };
    // The rename comes last, so a failure in filling or flushing leaves the target untouched.
    if (fill(file.handle) && (flush ? ::fsync(file.handle) == 0 : arrived()) &&
        ::rename(beside.c_str(), path.c_str()) == 0) {
        if (flush) FlushFolder(path);
        return true;
    }
    // The neighbour is removed while its lock is still held. `unlink` may change `errno`, which
    // should tell why the write failed.
    int error = errno;
    ::unlink(beside.c_str());
    errno = error;
    return false;
}

// Appends names to `out` with `prefix` in front, so that they are relative to the folder first
// asked for: the file "b" in the subfolder "a" becomes "a/b". A folder that can't be opened adds
// nothing.
void ListInto(std::vector<std::string>& out, const std::string& folder, const std::string& prefix, bool recursive,
              bool folders) {
    DIR* open = ::opendir(folder.c_str());
    if (!open) return;
    std::vector<std::string> below;
    while (dirent* entry = ::readdir(open)) {
        std::string name = entry->d_name;
        if (name == "." || name == "..") continue;
        int kind = entry->d_type;
        // Some file systems don't tell the kind. `lstat` looks at a link itself, so links count as
        // files here too and are never descended into.
        if (kind == DT_UNKNOWN) {
            struct stat info;
            if (::lstat((folder + "/" + name).c_str(), &info) != 0) continue;
            kind = S_ISDIR(info.st_mode) ? DT_DIR : DT_REG;
        }
        bool isFolder = kind == DT_DIR;
        if (isFolder == folders) out.push_back(prefix + name);
        if (isFolder && recursive) below.push_back(name);
    }
    ::closedir(open);
    // Subfolders wait until this folder is closed, so a deep tree doesn't hold one open handle per
    // level.
    for (auto& name : below) ListInto(out, folder + "/" + name, prefix + name + "/", recursive, folders);
}

bool DeleteTree(const std::string& path) {
    // `unlink` removes files and links, never a link's target. A path that doesn't exist counts as
    // deleted.
    if (::unlink(path.c_str()) == 0 || errno == ENOENT || errno == ENOTDIR) return true;
    // For a folder Linux answers `EISDIR`, and POSIX names `EPERM`. Any other error is a real
    // failure.
    if (errno != EISDIR && errno != EPERM) return false;
    DIR* open = ::opendir(path.c_str());
    if (!open) return false;
    std::vector<std::string> names;
    while (dirent* entry = ::readdir(open)) names.push_back(entry->d_name);
    ::closedir(open);
    bool all = true;
    // The recursive call stands left of `&& all`, so the remaining entries are still deleted after
    // one has failed. The names were gathered first, so the listing isn't read while it changes.
    for (auto& name : names)
        if (name != "." && name != "..") all = DeleteTree(path + "/" + name) && all;
    return all && ::rmdir(path.c_str()) == 0;
}
}  // namespace

std::optional<std::string> ReadFile(const std::string& path) {
    OpenFile file{::open(PlainPath(path), O_RDONLY | O_CLOEXEC)};
    struct stat info;
    if (file.handle < 0 || ::fstat(file.handle, &info) != 0) return {};
    std::string data;
    // A file of 100 bytes gets 101: the first read fills 100, the second has room and returns 0,
    // and nothing needs to grow. The size is only a first guess; files that report 0, as those in
    // /proc do, grow by doubling.
    data.resize(size_t(std::max<off_t>(info.st_size, 0)) + 1);  // one more, to see the end at once
    size_t done = 0;
    for (;;) {
        if (done == data.size()) data.resize(data.size() * 2);
        ssize_t count = ::read(file.handle, data.data() + done, std::min<size_t>(data.size() - done, 1 << 30));
        if (count < 0 && errno == EINTR) continue;
        // A folder can be opened for reading, but reading it fails, so it ends here with none.
        if (count < 0) return {};
        if (count == 0) break;
        done += size_t(count);
    }
    data.resize(done);
    return data;
}

bool WriteFile(const std::string& path, std::string_view data, bool flush) {
    return ReplaceFile(PlainPath(path), flush, [&](int handle) { return WriteAll(handle, data); });
}

bool WriteFileInPieces(const std::string& path, const std::function<bool(std::string& piece)>& next, bool flush) {
    return ReplaceFile(PlainPath(path), flush, [&](int handle) {
        // `piece` keeps its content between calls, so `next` must clear or replace it. Only an
        // empty piece ends in success and lets the rename happen.
        for (std::string piece; next(piece);) {
            if (piece.empty()) return true;
            if (!WriteAll(handle, piece)) return false;
        }
        return false;
    });
}

bool AppendFile(const std::string& path, std::string_view data) {
    std::string plain = PlainPath(path);
    OpenFile file{::open(plain.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0644)};
    // Folders are made only after the first attempt has found one missing, so the usual append
    // costs a single open.
    if (file.handle < 0 && errno == ENOENT && MakeFolders(FolderOf(plain)))
        file.handle = ::open(plain.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0644);
    struct stat before;
    if (file.handle < 0 || ::fstat(file.handle, &before) != 0) return false;
    if (WriteAll(file.handle, data)) return file.Close();
    int error = errno;
    // Cuts off a partial write: if 40 of 60 bytes reached a file of 100, it goes back to 100.
    if (::ftruncate(file.handle, before.st_size) != 0) error = errno;
    errno = error;
    return false;
}

bool FileExists(const std::string& path) {
    struct stat info;
    return ::stat(PlainPath(path), &info) == 0 && !S_ISDIR(info.st_mode);
}

bool FolderExists(const std::string& path) {
    struct stat info;
    return ::stat(PlainPath(path), &info) == 0 && S_ISDIR(info.st_mode);
}

int64_t FileSize(const std::string& path) {
    struct stat info;
    return ::stat(PlainPath(path), &info) == 0 && !S_ISDIR(info.st_mode) ? info.st_size : 0;
}

std::vector<std::string> ListFiles(const std::string& folder, bool recursive) {
    std::vector<std::string> names;
    ListInto(names, PlainPath(folder), "", recursive, false);
    // The system lists in no fixed order. Sorting compares bytes of the whole relative name, so
    // "a.txt" comes before "a/b.txt".
    std::sort(names.begin(), names.end());
    return names;
}

std::vector<std::string> ListFolders(const std::string& folder, bool recursive) {
    std::vector<std::string> names;
    ListInto(names, PlainPath(folder), "", recursive, true);
    std::sort(names.begin(), names.end());
    return names;
}

bool MakeFolders(const std::string& path) {
    std::string plain = PlainPath(path);
    // An empty path stands for the current folder, so bare file names need nothing made.
    if (plain.empty() || FolderExists(plain)) return true;
    // Makes each level in turn: "a/b/c" gives "a", "a/b" and "a/b/c". Starting at 1 skips the
    // slash of an absolute path.
    for (size_t at = 1; at <= plain.size(); ++at) {
        if (at != plain.size() && plain[at] != '/') continue;
        // `EEXIST` is fine, also when another thread was quicker. It is reported for a plain file
        // as well, so the end checks for a real folder.
        if (::mkdir(plain.substr(0, at).c_str(), 0755) != 0 && errno != EEXIST) return false;
    }
    return FolderExists(plain);
}

bool Delete(const std::string& path) {
    std::string plain = PlainPath(path);
    while (plain.size() > 1 && plain.ends_with('/')) plain.pop_back();  // else a link's target would be emptied
    return DeleteTree(plain);
}

bool CopyFile(const std::string& from, const std::string& to) {
    OpenFile source{::open(PlainPath(from), O_RDONLY | O_CLOEXEC)};
    struct stat info;
    if (source.handle < 0 || ::fstat(source.handle, &info) != 0) return false;
    // Opening a folder for reading succeeds, so it has to be refused here, before the target is
    // touched.
    if (S_ISDIR(info.st_mode)) return errno = EISDIR, false;
    return ReplaceFile(PlainPath(to), true, [&](int handle) {
        std::string piece(1 << 18, '\0');
        for (;;) {
            ssize_t count = ::read(source.handle, piece.data(), piece.size());
            if (count < 0 && errno == EINTR) continue;
            // 0 is the end of the source and lets the copy take its place; a read error discards
            // it.
            if (count <= 0) return count == 0;
            if (!WriteAll(handle, std::string_view(piece.data(), size_t(count)))) return false;
        }
    });
}

bool MoveFile(const std::string& from, const std::string& to) {
    std::string target = PlainPath(to);
    if (std::string folder = FolderOf(target); !folder.empty() && !MakeFolders(folder)) return false;
    if (::rename(PlainPath(from), target.c_str()) == 0) return true;
    // `rename` can't cross file systems. The source is removed only after the copy has been
    // flushed and renamed; if that removal fails, both files exist and the result is false.
    return errno == EXDEV && CopyFile(from, to) && ::unlink(PlainPath(from)) == 0;
}

int64_t FreeSpace(const std::string& path) {
    std::string place = PlainPath(path);
    struct statvfs info;
    // Climbs to the nearest place that exists: "/data/new/x" tries "/data/new", then "/data", then
    // "/". A relative path ends at the current folder.
    while (::statvfs(place.empty() ? "." : place.c_str(), &info) != 0) {
        if (place.empty() || place == "/") return -1;
        std::string above = FolderOf(place);
        place = above.empty() && place[0] == '/' ? "/" : above;
    }
    return int64_t(info.f_bavail) * int64_t(info.f_frsize);
}

std::optional<std::string> SafeJoin(std::string_view folder, std::string_view name) {
    // The system's calls end a path at a NUL, so a name holding one would mean a different file
    // than its text says.
    if (name.empty() || name[0] == '/' || name.find('\0') != std::string_view::npos) return {};
    std::string path(folder);
    while (path.size() > 1 && path.ends_with('/')) path.pop_back();
    size_t before = path.size();
    while (!name.empty()) {
        auto end = std::min(name.find('/'), name.size());
        auto part = name.substr(0, end);
        name.remove_prefix(std::min(end + 1, name.size()));
        if (part == "..") return {};
        if (part.empty() || part == ".") continue;
        // A folder of "/" or an empty one takes no further slash: "/" with "a" gives "/a", "" with
        // "a" gives "a".
        if (!path.empty() && path != "/") path += '/';
        path += part;
    }
    // Names such as "." or "./" add no part and would otherwise give the folder itself.
    if (path.size() == before) return {};
    return path;
}

std::string FolderOf(std::string_view path) {
    auto slash = path.rfind('/');
    // "/x" and "x" both give an empty text; a caller that must tell them apart looks at the first
    // character, as `FreeSpace` does.
    if (slash == std::string_view::npos) return {};
    return std::string(path.substr(0, slash));
}

std::string NameOf(std::string_view path) {
    // Without a slash `rfind` gives `npos`, and adding 1 wraps it to 0, which takes the whole
    // path.
    return std::string(path.substr(path.rfind('/') + 1));
}

std::string ExtensionOf(std::string_view path) {
    // Only the last part is searched, so "v1.2/readme" has no extension. Neither has ".profile",
    // whose dot comes first; "a.tar.gz" gives ".gz".
    auto name = path.substr(path.rfind('/') + 1);
    auto dot = name.rfind('.');
    return dot == std::string_view::npos || dot == 0 ? std::string() : std::string(name.substr(dot));
}

Folders& TheFolders() {
    static Folders* folders = new Folders;  // outlives the other statics, which may write files while they go
    return *folders;
}
}  // namespace engine
