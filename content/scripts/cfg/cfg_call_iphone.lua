-- What a device needs to run the game. Memory in megabytes; a device with no more than that is turned away.
return { { memory = 2048, systemVersion = 6 } }
