-- What the server's items look like: type → picture in icons/items, frame, a word about it, and what it costs.
return {
    [1] = { icon = "cake", frame = "slot_green", about = "Sweet and still warm. Gives 30 health.", price = 6 },
    [2] = { icon = "herb", frame = "slot_blue", about = "Grows where the slimes don't look. Gives 60 health.", price = 12 },
    [3] = { icon = "coins", frame = "slot_white", about = "The baker takes them: 6 for a honey cake, 12 for a healing herb.", useless = true },
}
