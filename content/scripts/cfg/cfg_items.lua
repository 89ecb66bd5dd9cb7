-- What the server's items look like: number in its world.json → picture in icons/items, frame, a word about it.
return {
    [1] = { icon = "cake", frame = "slot_green", about = "Sweet and still warm. Gives 30 health." },
    [2] = { icon = "herb", frame = "slot_blue", about = "Grows where the slimes don't look. Gives 60 health." },
    [3] = { icon = "coins", frame = "slot_white", about = "They buy honey cakes and healing herbs, here in the bag.", useless = true },
}
