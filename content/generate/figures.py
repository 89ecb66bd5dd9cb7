"""What scripts call by numbers: templates, materials and controllers of people, monsters, mounts and weapons.

The models of people, creatures and gear come first; see content/README.md for the names.
"""
import json
import os

import palette as P
from modelling import add, quaternion, sub
from people import HAIR, HEAD, LOW, PARTS, TOUCHED, skeleton

CONTENT = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..")
BRUSH = "models/textures/brush.png"
written = set()


def text(value, indent=""):
    flat = json.dumps(value, ensure_ascii=False)
    if len(indent) + len(flat) < 118 or not isinstance(value, (dict, list)):
        return flat
    inner = indent + "  "
    if isinstance(value, list):
        return "[\n%s\n%s]" % (",\n".join(inner + text(v, inner) for v in value), indent)
    return "{\n%s\n%s}" % (
        ",\n".join("%s%s: %s" % (inner, json.dumps(k), text(v, inner)) for k, v in value.items()),
        indent,
    )


def save(path, value):
    assert path.lower() not in written, path
    written.add(path.lower())
    path = os.path.join(CONTENT, path)
    os.makedirs(os.path.dirname(path), exist_ok=True)
    with open(path, "w", encoding="utf-8") as file:
        file.write(text(value) + "\n")


def prefab(path, components=(), children=(), **more):
    """With a template, `children` are those of its parts that get something more."""
    value = {"name": path.rsplit("/", 1)[1], **more}
    if components:
        value["components"] = list(components)
    if children and "template" in more:
        value["parts"] = {child["name"]: {k: v for k, v in child.items() if k != "name"} for child in children}
    elif children:
        value["children"] = list(children)
    save(path + ".prefab", value)


def node(name, *components, **more):
    return {"name": name, **({"components": list(components)} if components else {}), **more}


def material(path, shader="PBR", keywords=(), queue=None, **values):
    shader = shader if "/" in shader else "SRP/Charactor/" + shader
    shown = {"_" + k: list(v) if isinstance(v, tuple) else v for k, v in values.items()}
    if shader.startswith("SRP/Char"):
        shown = {"_MainTex": BRUSH, **shown}
    more = {"keywords": list(keywords)} if keywords else {}
    save(path + ".mat", {"shader": shader, "values": shown, **more, **({"queue": queue} if queue else {})})


def rim(path, colour, power):
    """A shine along the edges, shown over a piece's own material."""
    material(path, keywords=["_RIMEFFECT_ON"], MainColor=(0, 0, 0, 0), RimColor=(*colour, 1), RimPower=power,
             SrcBlend=1, DstBlend=1, ZWrite=0, OutlineWidth=0)  # fmt: skip


def is_part(kind):
    return {"type": "MeshRenderInfo", "meshType": kind}


def look(*materials):
    """Other materials on a model's own mesh."""
    return [{"type": "engine.SkinnedMeshRenderer", "materials": [m + ".mat" for m in materials]}]


def skin(mesh, *materials, **more):
    return {"type": "engine.SkinnedMeshRenderer", "mesh": mesh, "materials": list(materials), **more}


def animator(controller):
    return {"type": "engine.Animator", "controller": controller + ".controller"}


# --- controllers ------------------------------------------------------------------------------------------------------


def to(state, *when, fade=0.15, at=None, **more):
    way = {"state": state}
    if when:
        way["when"] = list(when)
    if at is not None:
        way["at"] = at
    return {**way, "fade": fade, **more}


def plays(clip, *ways, **more):
    return {"clip": clip, **more, **({"to": list(ways)} if ways else {})}


def acts(clips, back=0.18):
    """Skills: each a trigger that bears its name, and back to what the layers below show."""
    states = {"empty": {}}
    for name, clip in clips.items():
        states[name] = plays(
            clip, to("empty", "skill_break", fade=0.12), to("empty", at=0.94, fade=back), speedFrom="skillSpeed"
        )
    return states, [to(name, name, fade=0.06) for name in clips]


UPPER = ["Bip001 Spine1"]


def people():
    skills = {k: k for k in ("skill1", "skill2", "skill3", "skill4", "hit", "hit_back", "gather")}
    states, ways = acts(skills)
    arms, arm_ways = acts({k: k for k in ("draw", "sheathe", "draw_back", "sheathe_back")})
    seat = to("ride", "isMount", fade=0.2)  # who gets on without the clip for it
    base = {
        "idle": plays(
            "idle",
            seat,
            to("run_start", "moving", fade=0.08),
            to("fight_idle", "inCombat", fade=0.3),
            behaviours=[{"type": "ZQ.FwGame.SpecialIdleEvent"}],
        ),
        "fight_idle": plays("fight_idle", seat, to("fight_run", "moving", fade=0.12), to("idle", "!inCombat", fade=0.4)),
        "run_start": plays("run_start", seat, to("idle", "!moving", fade=0.15), to("run", at=0.95, fade=0.05)),
        "run": plays("run", seat, to("run_stop", "!moving", fade=0.1), to("fight_run", "inCombat", fade=0.2, phase=True)),
        "fight_run": plays(
            "fight_run", seat, to("run_stop", "!moving", fade=0.1), to("run", "!inCombat", fade=0.2, phase=True)
        ),
        "run_stop": plays(
            "run_stop",
            seat,
            to("run", "moving", fade=0.12),
            to("fight_idle", "inCombat", at=0.5, fade=0.2),
            to("idle", at=0.9, fade=0.15),
        ),
        "walk": plays("walk"),
        "idle_p": plays("idle_p", to("run", "moving", fade=0.15), to("idle", at=0.95, fade=0.2)),
        "jump": plays("jump", to("land", "jump_end", fade=0.05), to("air", at=0.95, fade=0.1)),
        "air": plays("air", to("land", "jump_end", fade=0.06)),
        "land": plays("land", to("run", "moving", at=0.2, fade=0.15), to("idle", at=0.9, fade=0.2)),
        "swim": plays("swim", to("idle", "swim_end", fade=0.3)),
        "fly_moving": plays("fly", to("fly_idle", "!flyMoving", fade=0.3), to("land", "!isFly", fade=0.25)),
        "fly_idle": plays("fly_idle", to("fly_moving", "flyMoving", fade=0.3), to("land", "!isFly", fade=0.25)),
        "mount": plays("mount", to("ride", at=0.97, fade=0.05)),
        "ride": plays("ride", to("dismount", "stopMount", fade=0.08), to("idle", "!isMount", fade=0.2)),
        "dismount": plays("dismount", to("idle", at=0.95, fade=0.15)),
        "fall": plays("fall", to("getup", at=1, fade=0.1)),
        "getup": plays("getup", to("idle", at=0.95, fade=0.2)),
        "die": plays("die", to("getup", "revive", fade=0.2)),
        "gather": plays("gather", to("idle", "stop_begLife", fade=0.2), to("idle", "break_begLife", fade=0.2)),
    }
    looks = [{"clip": "look_ahead", "at": [0, 0]}]
    looks += [{"clip": "look_" + k, "at": v} for k, v in
              (("down", [0, 34]), ("left", [90, 60]), ("up", [180, 36]), ("right", [270, 60]))]  # fmt: skip
    return {
        "from": "models/people/moves.glb",
        "bools": ["isMainPlayer", "moving", "inCombat", "isFly", "boost", "flyMoving", "isMount"],
        "triggers": [
            "swim", "swim_end", "flyStart", "noFlyStart", "flyStartReady", "skill_break", "startMount", "stopMount",
            "jump", "jump_end", "break_begLife", "stop_begLife", "fall", "die", "revive", "freeFall", "freeFallEnd",
            "draw", "sheathe", "draw_back", "sheathe_back", *skills,
        ],
        "floats": {"speIdle": 0, "flyUpDownWeight": 0, "skillSpeed": 1, "lookAt_around": 0, "lookAt_weight": 0,
                   "flyDir": 0},
        "layers": [
            {
                "name": "Base", "start": "idle", "states": base,
                "any": [
                    to("die", "die", fade=0.08), to("fall", "fall", fade=0.06), to("jump", "jump", fade=0.05),
                    to("swim", "swim", "!isMount", fade=0.3), to("fly_idle", "flyStart", fade=0.25),
                    to("fly_idle", "noFlyStart", fade=0.25), to("mount", "startMount", fade=0.08),
                ],
            },
            # Beside fights: an act now and then, and a quieter upper body on the way.
            {"name": "DisengageIdleLayer", "weight": 0, "start": "empty",
             "states": {"empty": {"to": [to("greets", "speIdle > 0", "!moving", "!isMount", fade=0.3)]},
                        "greets": plays("idle_p", to("empty", "moving", fade=0.15), to("empty", "speIdle < 1", fade=0.3),
                                        to("empty", at=0.95, fade=0.3))}},
            {"name": "DisengageRunLayer", "weight": 0, "start": "empty", "states": {"empty": {}}},
            {"name": "FlyLayer", "weight": 0, "start": "hover", "mask": UPPER, "states": {"hover": plays("fly_idle")}},
            {"name": "FlyBoostLayer", "weight": 0, "start": "boost", "states": {"boost": plays("fly", speed=1.6)}},
            {"name": "MountLayer", "weight": 0, "start": "ride", "states": {"ride": plays("ride")}},
            # Weapons are drawn and put away on the way, too.
            {"name": "ArmsLayer", "mask": UPPER, "start": "empty", "states": arms, "any": arm_ways},
            {"name": "SkillLayer", "start": "empty", "states": states, "any": ways},
            {"name": "LookAtLayer", "additive": True, "mask": ["Bip001 Neck"], "start": "look",
             "states": {"look": {"blend": ["lookAt_around", "lookAt_weight"], "around": True, "clips": looks}}},
        ],
    }  # fmt: skip


def creature(source, skills, talks=False, walks=False):
    states, ways = acts({"skill%d" % (i + 1): clip for i, clip in enumerate(skills)} | {"hit": "hit"})
    base = {
        "idle": plays("idle", *([to("walk", "moving", "walking", fade=0.2)] if walks else []), to("run", "moving", fade=0.15)),
        "run": plays("run", to("idle", "!moving", fade=0.2), *([to("walk", "walking", fade=0.3)] if walks else [])),
        "die": plays("die", to("idle", "revive", fade=0.3)),
    }
    if walks:
        base["walk"] = plays("walk", to("idle", "!moving", fade=0.3), to("run", "!walking", fade=0.2))
    if talks:
        base["idle_p"] = plays("idle_p", to("idle", at=0.95, fade=0.25),
                               behaviours=[{"type": "ZQ.FwGame.NPCActionEvent", "idlePro": 0.5}])  # fmt: skip
    return {
        "from": source,
        "bools": ["moving", "inCombat", "isFly", *(["walking"] if walks else [])],
        "triggers": ["skill_break", "die", "revive", *(w["state"] for w in ways)],
        "floats": {"skillSpeed": 1},
        "layers": [
            {"name": "Base", "start": "idle", "states": base, "any": [to("die", "die", fade=0.1)]},
            {"name": "SkillLayer", "start": "empty", "states": states, "any": ways},
        ],
    }


# --- people -----------------------------------------------------------------------------------------------------------

KINDS = {"trunk": "Body", "head": "Head", "hand": "Arm", "leg": "Leg", "foot": "Foot"}
# Which bones swing with which piece, and how.
SWINGS = {
    (101, "trunk"): {"Scarf1": {"damping": 0.18, "elasticity": 0.08, "stiffness": 0.25, "inertia": 0.4}},
    (102, "head"): {k: {"damping": 0.2, "elasticity": 0.12, "stiffness": 0.3, "inertia": 0.5} for k in ("LockL1", "LockR1")},
    (103, "trunk"): {k: {"damping": 0.2, "elasticity": 0.05, "stiffness": 0.2, "inertia": 0.62} for k in ("CapeL1", "CapeR1")},
}  # fmt: skip
LEVELS = ((0.75, 0.85, 1), (0.4, 0.9, 1), (1, 0.75, 0.3), (1, 0.4, 0.75))


TOUCH_LAYER = 30


def blink(name, keys):
    save("character/1/ani/%s.anim" % name, {"curves": [{"path": "", "property": "blendShape.blink", "keys": keys}]})


def outfit(number):
    model, folder = "models/people/1_%d.glb" % number, "character/1/%d/materials/" % number
    for part in (*PARTS, "hair"):
        base = "1_%d_%s" % (number, part)
        if part == "hair":
            tip, shine = P.mix((1, 1, 1), HAIR[number], 0.25), P.mix(HAIR[number], (1, 1, 1), 0.4)
            material(folder + base + "_0", "Hair", Color=(*HAIR[number], 1), MixedColor=(*tip, 1),
                     SpecularColor=(*(c * 0.35 for c in shine), 1), SpecularColor2=(*(c * 0.12 for c in shine), 1),
                     OutlineWidth=0.005)  # fmt: skip
            continue
        shader = "Face" if part == "head" else "PBR"
        material(folder + base + "_0", shader, Roughness=0.85, OutlineWidth=0.005)
        if number == 102:  # a festive piece has looks of its own
            material(folder + base + "_1", shader, Color=(1, 0.9, 0.72, 1), Roughness=0.5, OutlineWidth=0.005)
            material(folder + base + "_zy_0", shader, Color=(0.78, 0.86, 1, 1), Roughness=0.4, OutlineWidth=0.005)
        components = [
            skin("%s:%s" % (model, base), folder + base + "_0.mat", castShadows=False),
            is_part(KINDS[part]),
        ]
        children = []
        if part == "head":
            components += [
                {"type": "engine.ClipPlayer", "clips": ["character/1/ani/blink.anim", "character/1/ani/blink_twice.anim"],
                 "playAutomatically": False, "onlyWhenSeen": True},
                {"type": "ZQ.FwGame.EyeBlink", "minDuration": 1.5, "maxDuration": 5},
            ]  # fmt: skip
            hair = "1_%d_hair" % number
            children.append(node(hair, skin("%s:%s" % (model, hair), folder + hair + "_0.mat", castShadows=False)))
        children += [node(k, {"type": "engine.SpringBone", **v}) for k, v in SWINGS.get((number, part), {}).items()]
        prefab("character/1/prefabs/" + base, components, children, active=False)  # until it has a skeleton
    own = folder + "1_%d_" % number
    for level, colour in enumerate(LEVELS):
        rim(own + str(level), colour, 0.25 + 0.2 * level)
    rim(own + "zy", (0.7, 0.5, 1), 0.9)


def write_people():
    save("character/1/ani/1_ani.controller", people())
    prefab("character/1/prefabs/1_skeleton", [animator("character/1/ani/1_ani")], template="models/people/moves.glb")
    blink("blink", [[0, 0], [0.07, 1], [0.1, 1], [0.2, 0]])
    blink("blink_twice", [[0, 0], [0.06, 1], [0.13, 0], [0.2, 0.1], [0.26, 1], [0.3, 1], [0.4, 0]])
    for number in (101, 102, 103):
        outfit(number)
    prefab(
        "character/1/prefabs/1_shadow",
        [skin("models/people/shadow.glb:shadow", "Shader/Materials/Def_Shadow.mat")],
        active=False,
    )
    flat = {"type": "engine.SpriteRenderer", "sprite": "pictures/particles/shadow.png", "color": [0, 0, 0, 0.5]}
    prefab("character/1/prefabs/limit_shadow", [flat], scale=0.8)

    # Eyes are turned backwards, as the look aside counts from there.
    model, _ = skeleton("eyes")
    middle = add(sub(HEAD, model.world["Bip001 Head"]), (0, LOW, 0))
    material("character/1/eyes/materials/eyes_0", "PBR", Color=(0.36, 0.62, 0.52, 1), Roughness=0.3, OutlineWidth=0)
    material("character/1/eyes/materials/glint_0", "PBR", Color=(1.6, 1.6, 1.6, 1), Roughness=0.3, OutlineWidth=0)
    eyes = [
        node("Eye" + side, rotation=[0, 180, 0], children=[node(
            "Iris", {"type": "engine.MeshRenderer", "mesh": "models/people/eyes.glb:iris_" + word,
                     "materials": ["character/1/eyes/materials/%s_0.mat" % m for m in ("eyes", "glint")], "castShadows": False})])
        for side, word in (("L", "left"), ("R", "right"))
    ]  # fmt: skip
    glances = []
    for name, x, y in (("left", 0, -4), ("right", 0, 4), ("up", -4, 0)):
        glances.append("character/1/ani/glance_%s.anim" % name)
        aside = turn(x, 180 + y)
        save(glances[-1], {"curves": [{"path": "", "property": "localRotation",
                                       "keys": [[0, *turn(0, 180)], [0.08, *aside], [0.9, *aside], [1, *turn(0, 180)]]}]})
    prefab(
        "character/1/prefabs/1_1_eyeball",
        [{"type": "ZQ.FwGame.EyeballMove", "clips": glances, "minDuration": 2, "maxDuration": 6}],
        [node("Turn", position=[round(v, 4) for v in middle], rotation=[0, 180, 0], children=eyes)],
    )  # fmt: skip

    # Regions of the face for fingers: their numbers are the bands of the mask.
    regions = [
        node("%d#%s" % (i + 1, name), {"type": "engine.MeshCollider", "mesh": "models/people/touch.glb:" + name},
             layer=TOUCH_LAYER)
        for i, (name, _) in enumerate(TOUCHED)
    ]
    prefab(
        "character/1/prefabs/1_touch",
        [{"type": "ZQ.FwGame.FacialTouch", "castLayer": 1 << TOUCH_LAYER, "touchMask": "pictures/face/touch.png",
          "startCurve": [[0, 0], [0.3, 0.6], [1, 0]], "loopCurve": [[0, 0.15], [0.5, 0.45], [1, 0.15]],
          "flowCurve": [[0, 0], [1, 1]]}],
        [node("Face", position=[round(v, 4) for v in middle], children=regions)],
    )  # fmt: skip

    # Those who stand in towns: one template each.
    for number, outfit_, name in ((10001, 101, "1_101"), (10002, 102, "1_102")):
        parts = [
            node("%s_%s" % (name, p), is_part(KINDS.get(p, "Head")), *look("character/1/%d/materials/%s_%s_0" % (outfit_, name, p)))
            for p in (*PARTS, "hair")
        ] + [node(name + "_eyes", is_part("Head"))]
        controller = "character/%d/ani/%d_ani" % (number, number)
        save(controller + ".controller", creature("models/people/moves.glb", ["idle_p"], True, True))
        prefab("character/%d/prefabs/%d_skeleton" % (number, number), [animator(controller)], parts,
               template="models/people/%s.glb" % name)  # fmt: skip


def turn(pitch, yaw):
    return [round(v, 5) for v in quaternion(pitch, yaw, 0)]


# --- creatures --------------------------------------------------------------------------------------------------------


def write_creature(number, file, meshes, skills, looks, *components):
    folder, controller = "character/%d/" % number, "character/%d/ani/%d_ani" % (number, number)
    save(controller + ".controller", creature("models/creatures/%s.glb" % file, skills, walks=file == "wolf"))
    prefab("%sprefabs/%d_skeleton" % (folder, number), [animator(controller), *components],
           [node(m, is_part("MainModel"), *look(*looks[i])) for i, m in enumerate(meshes)],
           template="models/creatures/%s.glb" % file)  # fmt: skip
    prefab("%sprefabs/%d_skeleton_ui" % (folder, number), template="%sprefabs/%d_skeleton.prefab" % (folder, number))


def write_creatures():
    def own(number, *names):
        return [["character/%d/materials/%s" % (number, n)] for n in names]

    falls = {"type": "engine.Puppet", "thickness": 0.32, "mass": 200, "bones": ["Bip001 " + b for b in (
        "Pelvis", "Spine1", "Head", "L UpperArm", "L Forearm", "R UpperArm", "R Forearm", "L Thigh", "L Calf", "R Thigh",
        "R Calf")]}  # fmt: skip
    write_creature(30001, "wolf", ["wolf_body"], ["attack1"], own(30001, "30001_Mat_1"))
    write_creature(30002, "golem", ["golem_body", "golem_core"], ["attack1", "attack2"],
                   own(30002, "golem_0", "golem_core_0"), falls)  # fmt: skip
    write_creature(30003, "slime", ["slime_body"], ["attack1"], own(30003, "30003_Mat_1"))
    write_creature(20001, "mount_stag", ["mount_stag_body"], ["attack1"], own(20001, "mount_stag_0"))
    for number, tints in ((30001, ((1, 1, 1), (0.62, 0.68, 0.85))), (30003, ((1, 1, 1), (1, 0.62, 0.75)))):
        for i, tint in enumerate(tints):
            name = "character/%d/materials/%d_Mat_%d" % (number, number, i + 1)
            material(name, Color=(*tint, 1), Roughness=0.85 if number == 30001 else 0.25, OutlineWidth=0.006)
            material(name + "_low", "Kalvo/Standard/SimplePBR", MainTex=BRUSH, Color=(*tint, 1))
    for name, look_ in (("30002/materials/golem_0", {}), ("30002/materials/golem_core_0", {"MainColor": (1.9, 1.5, 1, 1)}),
                        ("20001/materials/mount_stag_0", {})):
        material("character/" + name, Roughness=0.85, OutlineWidth=0.008, **look_)
        material("character/" + name + "_low", "Kalvo/Standard/SimplePBR", MainTex=BRUSH)  # fmt: skip


def write_horde():
    """The crowd's monster: a body that weighs something, and a wider trigger that knows its neighbours."""
    folder = "character/35102/"
    clips = {k: k for k in ("spawn", "run", "walk", "idle3", "left", "right", "hit", "hit1", "hit2", "die", "die1", "die2")}
    clips.update(idle1="idle", skill1="attack1")
    save(folder + "horde_slime.herd", {"model": "models/creatures/horde_slime.glb", "mesh": "horde_slime", "rate": 30,
                                       "exposed": ["HP_head1"], "clips": clips})  # fmt: skip
    material(folder + "materials/horde_slime_0", "Horde", Roughness=0.25, Wades=0.3)
    herd = folder + "horde_slime.herd:"
    capsule = {"type": "engine.CapsuleCollider", "center": [0, 0.4, 0], "enabled": False}
    # All their shadows are one draw, as nothing else is in this queue.
    material(folder + "materials/shadow", "SRP/Effect/Standard", queue=2990, MainTex="pictures/particles/shadow.png",
             TintColor=(0, 0, 0, 0.45), DstBlend=10)  # fmt: skip
    flat = {"type": "engine.MeshRenderer", "mesh": "models/effects/quad.glb:quad",
            "materials": [folder + "materials/shadow.mat"], "castShadows": False}  # fmt: skip
    prefab(
        folder + "35102",
        [
            {"type": "engine.MeshRenderer", "mesh": herd + "horde_slime",
             "materials": [folder + "materials/horde_slime_0.mat"]},
            {"type": "MAnimatorData", "default_animation": herd + "idle1", "animations": [herd + k for k in clips],
             "baseMesh": herd + "horde_slime"},
            {"type": "engine.Rigidbody", "mass": 4, "drag": 0.5, "useGravity": False, "isKinematic": True,
             "enabled": False},
            {**capsule, "center": [0, 0.5, 0], "radius": 0.5, "height": 1},
            {**capsule, "radius": 0.8, "height": 1.6, "isTrigger": True},
        ],
        [node("HP_head1"), node("shadow", flat, position=[0, 0.02, 0], scale=1.1)],
        layer=25,
    )  # fmt: skip


# --- weapons and wings ------------------------------------------------------------------------------------------------


def write_gear():
    for number, name in ((2001, "sword"), (2002, "great_sword"), (2003, "staff"), (2004, "shield"), (2005, "sword")):
        folder = "item/%d/" % number
        parts = [name + "_0"] + (["glow_0"] if name in ("great_sword", "staff") else [])
        for level, colour in enumerate(((0, 0, 0), *LEVELS[1:])):
            look = {"keywords": ["_RIMEFFECT_ON"], "RimColor": (*colour, 1), "RimPower": 0.6 * level} if level else {}
            material("%s%s_%d" % (folder, name, level), Roughness=0.35, Metal=0.2, OutlineWidth=0.004, **look)
        rim("%s%s_zy" % (folder, name), (0.7, 0.5, 1), 1)
        if len(parts) > 1:
            material(folder + "glow_0", MainColor=(1.9, 1.7, 1.3, 1), OutlineWidth=0)
        mesh = "models/gear/%s.glb:%s" % (name, name)
        shown = {"type": "engine.MeshRenderer", "mesh": mesh,
                 "materials": [folder + "%s.mat" % p for p in parts]}  # fmt: skip
        children = [node(name, shown, is_part("Weapons"))]
        components = []
        if number == 2002:  # light runs along the blade
            gleam = {"type": "engine.MeshRenderer", "mesh": mesh, "materials": [folder + "effects/gleam.mat"],
                     "castShadows": False}  # fmt: skip
            material(folder + "effects/gleam", "SRP/Effect/Standard", MainTex="pictures/noise/veins.png",
                     TintColor=(1, 0.75, 0.35, 0.35), Exp=1.4)  # fmt: skip
            children.append(node("gleam", gleam, is_part("EquipEffect")))
        if number == 2003:  # turns in the hand while its bearer casts
            controller = folder + "ani/2003_ani"
            save(folder + "ani/whirl.anim", {"curves": [{"path": name, "property": "localRotation", "keys": [
                [round(i * 0.1, 2), *turn(0, i * 90)] for i in range(9)]}]})  # fmt: skip
            save(controller + ".controller", {
                "triggers": ["skill_break"],
                "layers": [{"name": "SkillLayer", "start": "empty", "states": {
                    "empty": {}, "skill1": plays(folder + "ani/whirl.anim", to("empty", "skill_break"), to("empty", at=1))}}],
            })  # fmt: skip
            components.append(animator(controller))
        if number == 2004:  # on the back its face looks out, over a cape
            children.append(node("HP_back", position=(0, 0, -0.09), rotation=(0, 180, 0)))
        prefab("%sprefabs/%d" % (folder, number), components, children)
        prefab("%sprefabs/%d_ui" % (folder, number), template="%sprefabs/%d.prefab" % (folder, number))

    controller = "character/501/ani/501_ani"
    save(controller + ".controller", {
        "from": "models/gear/wing.glb", "bools": ["flyMoving", "boost"], "floats": {"flyUpDownWeight": 0},
        "layers": [
            {"name": "Base", "start": "idle", "states": {"idle": plays("idle", to("fly", "flyMoving", fade=0.25)),
                                                         "fly": plays("fly", to("idle", "!flyMoving", fade=0.4))}},
            {"name": "Boost", "weight": 0, "start": "boost", "states": {"boost": plays("boost")}},
        ],
    })  # fmt: skip
    prefab("character/501/prefabs/501_skeleton", [animator(controller)], [node("wing_mesh", is_part("Wing"))],
           template="models/gear/wing.glb")  # fmt: skip


# --- effects that follow a piece, and the badge of a guild --------------------------------------------------------------


def write_effects():
    """Wreaths of flames; those of school 2 (variants 3 and 4) burn blue."""
    folder, ani = "effect/prefabs/model/", "effect/model/ani/flames"
    save(ani + ".controller", {"layers": [
        {"name": "Base", "start": "burn", "states": {"burn": plays("models/gear/flames.glb")}}]})  # fmt: skip
    for name, colour in (("fire", (1, 0.5, 0.16, 1)), ("star", (0.3, 0.5, 1, 1))):
        material("effect/model/materials/" + name, "SRP/Effect/Standard", TintColor=colour, Exp=1.7)
    # Where they lie from the bones HP_Effect_..., how they are turned, how wide: left, then right.
    places = {
        "arm": [((k * 0.065, -0.095, 0), (0, 0, k * 34), 0.62) for k in (-1, 1)],
        "foot": [((0, 0.03, -0.01), (0, 0, 0), 0.82)] * 2,
        "body": [((0, -0.06, 0), (0, 0, 0), 1.6)],
    }
    for key, sides in places.items():
        for variant in range(1, 5):
            side = (variant - 1) % 2
            if side == len(sides):
                continue
            position, turned, size = sides[side]
            look = ["effect/model/materials/%s.mat" % ("fire" if variant < 3 else "star")]
            flames = node("flames", animator(ani), template="models/gear/flames.glb", position=position, rotation=turned, scale=size,
                          parts={"flames_mesh": {"components": [
                              {"type": "engine.SkinnedMeshRenderer", "materials": look, "castShadows": False},
                              is_part("EquipEffect")]}})  # fmt: skip
            prefab("%sModEff_fire_%s_%d" % (folder, key, variant), children=[flames])
    badge = {"type": "engine.SpriteRenderer", "sprite": "pictures/particles/rune.png", "color": [1, 0.85, 0.4, 1]}
    prefab(folder + "ModEff_union", [badge], scale=0.3)


if __name__ == "__main__":
    write_people()
    write_creatures()
    write_horde()
    write_gear()
    write_effects()
    print("%d files" % len(written))
