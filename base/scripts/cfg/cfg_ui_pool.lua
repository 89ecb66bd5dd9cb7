-- Panels and items of the interface that are kept ready:
--     { fullPath = "gui/prefabs/bag/bag_item.prefab", preloadAmount = 20, cullMaxPerPass = 5, limitAmount = 100 },
return {
}
