-- What the server's items look like: type → picture in icons/items, frame, and a word about it.
return {
    [1] = { icon = "bread", frame = "slot_green", about = "Sweet and still warm. Gives 30 health." },
    [2] = { icon = "mushroom", frame = "slot_blue", about = "Grows where the slimes don't look. Gives 60 health." },
    [3] = { icon = "coins", frame = "slot_white", about = "The baker takes them. The boar doesn't.", useless = true },
}
