import { connectToHost } from './connectToHost.ts'
import { followWindow } from './followWindow.ts'
import { hideAddresses } from './hideAddresses.ts'
import { hideBrowser } from './hideBrowser.ts'
import { keepLinksOutside } from './keepLinksOutside.ts'

// Runs in every page of a window, before the page's own scripts. The window's bridge runs right after it.

const send = connectToHost()
keepLinksOutside(send)
hideBrowser()
hideAddresses()
followWindow(send)
