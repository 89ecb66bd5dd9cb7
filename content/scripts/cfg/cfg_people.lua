-- What the people of the town say to who asks them; see features/79_talk.lua.
return {
    Mira = { "Good day! You look as if you had come a long way.", "Through the gate lies the valley. Mind the wolves by the wood.", "And behind the bridge the meadow is full of slimes. Hundreds! Don't go there alone.", "And come back before the lanterns go out." },
    Oswin = { "Hush. I am listening to the fountain.", "It sings higher when a storm is near. Today it sings low.", "That is good news for travellers.", "But leave the ring of stones on the evening hill in peace. Somebody old sleeps there." },
}
