import '../base/fonts.ts'
import '../base/tokens.css'
import '../demo/mock-bridge.ts'
import { createRoot } from 'react-dom/client'
import { installAutoHideScrollbars, installKeyboardNavModality } from '../base/input-modality.ts'
import { Gallery } from './gallery.tsx'

installAutoHideScrollbars()
installKeyboardNavModality()
createRoot(document.getElementById('root') as HTMLElement).render(<Gallery />)
