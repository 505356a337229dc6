import '@fontsource-variable/geist/wght.css'
import '@fontsource-variable/geist-mono/wght.css'

// Asked for before any words are drawn, so that the words do not change their shape a moment later.
document.fonts.load('1em "Geist Variable"')
