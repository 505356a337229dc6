import '@fontsource-variable/geist/wght.css'
import '@fontsource-variable/geist-mono/wght.css'
