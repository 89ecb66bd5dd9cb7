-- What the people of the town say to who asks them. Who has a name above the head stops for a talk, line after line
-- (features/79_talk.lua); the others say one of theirs (features/79_remarks.lua).
return {
    Mira = { "Good day! You look as if you had come a long way.", "Through the gate lies the valley. Mind the wolves by the wood.", "And behind the bridge the meadow is full of slimes. Hundreds! Don't go there alone.", "And come back before the lanterns go out." },
    Oswin = { "Hush. I am listening to the fountain.", "It sings higher when a storm is near. Today it sings low.", "That is good news for travellers.", "But leave the ring of stones on the evening hill in peace. Somebody old sleeps there." },
    Ilka = { "A visitor! Sit down by the fire.", "I count the clouds from up there. Nobody else does, out here.", "Take of the herbs around the fire. They close wounds." },

    Guide = { "The gate is right behind you.", "The tavern is beyond the fountain." },
    ["Reader of the stars"] = { "Too bright for stars.", "Ask me again by night." },
    Listener = { "Sh! She is telling me my future.", "A long journey, she says." },
    Customer = { "The bread is still warm.", "I was here first." },
    Runner = { "No time!", "Still two rounds!" },
    Dreamer = { "There are carp in the pond.", "Do fish dream, too?" },
    Innkeeper = { "Sit down where you like.", "The stew is almost ready." },
    Guest = { "To the lanterns!", "Good music tonight." },
}
