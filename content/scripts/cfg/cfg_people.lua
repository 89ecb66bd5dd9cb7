-- What the people of the town say to who asks them. Who has a name above the head stops for a talk, line after line
-- (features/79_talk.lua); the others say one of theirs (features/79_remarks.lua). With `from` and `to` a line is for who has done
-- so many errands.
return {
    Mira = {
        { "Good day! You look as if you had come a long way.", to = 0 },
        { "Tobin went out into the valley, to look for the wolves. He isn't back.", to = 0 },
        { "They must have got him. Will you help him up?", to = 1 },
        { "So it was the wolves! Thank you for helping Tobin up.", from = 2, to = 2 },
        { "Behind the bridge the meadow is full of slimes. Hundreds! Don't go there alone.", from = 2, to = 2 },
        { "The slimes flood the meadow behind the bridge. You beat a wolf: you can stop them!", from = 3, to = 3 },
        { "There you are, and the lanterns are still burning!", from = 6 },
        { "The meadow is green again, and everybody talks of you.", from = 4 },
        { "And come back before the lanterns go out.", to = 5 },
    },
    Oswin = {
        "Hush. I am listening to the fountain.", "It sings higher when a storm is near. Today it sings low.",
        { "That is good news for travellers.", to = 3 },
        { "But leave the ring of stones on the evening hill in peace. Somebody old sleeps there.", to = 3 },
        { "The old warden is awake, and looks for somebody as strong as he is. Take herbs along!", from = 4, to = 4 },
        { "The old warden has found his peace. What he kept is in the cavern, in its last room.", from = 5, to = 5 },
        { "The old warden has found his peace, and what he kept is in good hands.", from = 6 },
    },
    Tobin = {
        { "Oh, my head. Thank you!", to = 2 },
        { "Four wolves came out of the wood in the west. They get me every time.", to = 2 },
        { "Beat one of them, and the others will think twice!", to = 2 },
        { "One wolf less! Now there are only the slimes. They flood the meadow behind the bridge.", from = 3, to = 3 },
        { "Strike them where they are thickest.", from = 3, to = 3 },
        { "You have woken the old warden! He stands in the ring of stones on the evening hill. Eat herbs while you fight.", from = 4, to = 4 },
        { "The warden's chest is in the cavern behind the northern cliff, in the last room. Now it opens.", from = 5, to = 5 },
        { "They get me every time. But I know who helps me up.", from = 6 },
    },
    Ilka = { "A visitor! Sit down by the fire.", "I count the clouds from up there. Nobody else does, out here.", "Take of the herbs around the fire. They close wounds." },

    Guide = { "The gate is right behind you.", "The tavern is beyond the fountain." },
    ["Reader of the stars"] = { "Too bright for stars.", "They are up there all the same." },
    Listener = { "Sh! She is telling me my future.", "A long journey, she says." },
    Customer = { "The bread is still warm.", "I was here first." },
    Runner = { "No time!", "Still two rounds!" },
    Dreamer = { "There are carp in the pond.", "Do fish dream, too?" },
    Innkeeper = { "Sit down where you like.", "The stew is almost ready." },
    Guest = { "To the lanterns!", "Good music tonight." },
}
