--[[Notice: This lua config file is auto generate by PathEditor，don't modify it manually! --]]

local data = {
	[1] = {["key"] = 1, ["autoPlay"] = 1, ["autoKill"] = 1, ["speedBased"] = 0, ["duration"] = 14, ["delay"] = 0, ["ease"] = 1, ["loops"] = -1, ["loopType"] = 0, ["id"] = "gate", ["updateType"] = 0, ["pathType"] = 1, ["pathResolution"] = 10, ["closePath"] = 1, ["localMove"] = 0, ["pathMode"] = 1, ["lockRotation"] = 0, ["orientation"] = 1, ["lookAhead"] = 0.01, ["lookAtPos"] = {0, 0, 0},["wayPoints"] = {{126, 1.6, 23}, {129, 1, 22}, {131, 1.8, 25}, {128, 1.3, 27}, {125, 2, 25}, },},
	[2] = {["key"] = 2, ["autoPlay"] = 1, ["autoKill"] = 1, ["speedBased"] = 0, ["duration"] = 18, ["delay"] = 0, ["ease"] = 1, ["loops"] = -1, ["loopType"] = 0, ["id"] = "meadow", ["updateType"] = 0, ["pathType"] = 1, ["pathResolution"] = 10, ["closePath"] = 1, ["localMove"] = 0, ["pathMode"] = 1, ["lockRotation"] = 0, ["orientation"] = 1, ["lookAhead"] = 0.01, ["lookAtPos"] = {0, 0, 0},["wayPoints"] = {{136, 1.4, 22}, {138, 0.9, 26}, {134, 1.9, 29}, {131, 1.2, 30}, {130, 1.5, 27}, },},
	[3] = {["key"] = 3, ["autoPlay"] = 1, ["autoKill"] = 1, ["speedBased"] = 0, ["duration"] = 7, ["delay"] = 0, ["ease"] = 1, ["loops"] = -1, ["loopType"] = 0, ["id"] = "short", ["updateType"] = 0, ["pathType"] = 1, ["pathResolution"] = 10, ["closePath"] = 1, ["localMove"] = 0, ["pathMode"] = 1, ["lockRotation"] = 0, ["orientation"] = 1, ["lookAhead"] = 0.01, ["lookAtPos"] = {0, 0, 0},["wayPoints"] = {{122.5, 1.3, 28}, {121, 1.7, 30}, {119, 1.2, 28}, },},
}

return data