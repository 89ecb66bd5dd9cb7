-- The interface itself: layers, and panels that follow the shape of the screen.

ui = require "ui.kit"
ui.title = "Lanternholm"
figures = require "ui.figures"
engine.onFrame:Add(ui.watchScreen)
