-- What the server's items look like: type → picture in icons/items, frame, a word about it; of what is for sale also its name
-- and what it costs.
return {
    [1] = { name = "Honey cake", icon = "cake", frame = "slot_green", about = "Sweet and still warm. Gives 30 health.", price = 6 },
    [2] = { name = "Healing herb", icon = "herb", frame = "slot_blue", about = "Grows where the slimes don't look. Gives 60 health.", price = 12 },
    [3] = { icon = "coins", frame = "slot_white", about = "They buy honey cakes and healing herbs, here in the bag.", useless = true },
}
