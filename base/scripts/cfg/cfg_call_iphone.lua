-- What a device needs to run the game. Memory in megabytes; a device with no more than that is turned away. 0: any will do.
return { { memory = 0, systemVersion = 0 } }
