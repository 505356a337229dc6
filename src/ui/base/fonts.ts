import '@fontsource-variable/geist/wght.css'
import '@fontsource-variable/geist-mono/wght.css'

// Loads the font before any text is drawn, so that the text does not change its shape a moment later. The browser
// records the code that asks for it. Without the microtask it would parse the whole script a second time for that.
queueMicrotask(() => document.fonts.load('1em "Geist Variable"'))
