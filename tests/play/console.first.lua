wait("zq and zq.loginAsked", 60)
game 'ZQ.Utility.PrefsUtil.SetInt("debugSocket", 1)'
frames(2)
