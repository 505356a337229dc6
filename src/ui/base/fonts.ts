import '@fontsource-variable/geist/wght.css'
import '@fontsource-variable/geist-mono/wght.css'

// Asked for before any words are drawn, so that the words do not change their shape a moment later. The browser notes
// the code that asks; in a task of its own that is this line and not the whole script, parsed a second time.
queueMicrotask(() => document.fonts.load('1em "Geist Variable"'))
