#pragma once
/// The views of an entity by name: they lie on the floors above, and the entities hold them by handle.
/// Include a view's own header in the source file that uses it.
class Xifengci_Lei;
namespace engine {
class Animator;
class ClipPlayer;
}  // namespace engine
namespace ZQ {
class MapCfgMgr;
}
namespace ZQ::FwGame {
class AnimatorEventView;
class AnimatorLoader;
class AnimatorView;
class AudioView;
class AvatarAnimatorView;
class CameraEffectView;
class CameraView;
class CommonShaderView;
class DropItemTopLogo;
class EffectView;
class EquipModelLoader;
class LRPaintRangeView;
class LookAtView;
class ModelView;
class MotorView;
class PlayerAudioView;
class PlayerMotorView;
class RagdollView;
class ScreenEffectView;
class SkeletonView;
class TriggerListener;
class TriggerView;
}  // namespace ZQ::FwGame
