/*
 * Draws the working window inside the error boundary, with the tooltip provider between them.
 */
import { TooltipProvider } from '../controls/tooltip.tsx'
import { StackErrorBoundary } from './crash-screen.tsx'
import { WorkingWindow } from './workspace/window.tsx'

export const App = () => (
  <StackErrorBoundary>
    <TooltipProvider>
      <WorkingWindow />
    </TooltipProvider>
  </StackErrorBoundary>
)
