/*
 * Shows the home screen, a logo above a status line that follows the Studio connection, inside an
 * error boundary and the tooltip provider. The connection hook reports the place name through a
 * callback, and `Home` keeps it in state for the text.
 */
import { useState } from 'react'
import styles from './app.module.css'
import { Logo } from './brand.tsx'
import { TooltipProvider } from './controls/tooltip.tsx'
import { StackErrorBoundary } from './crash-screen.tsx'
import { useRendererMounted } from './reports.ts'
import { type ConnectionStatus, useStudioConnection } from './studio-connection.ts'

export const App = () => (
  <StackErrorBoundary>
    <TooltipProvider>
      <Home />
    </TooltipProvider>
  </StackErrorBoundary>
)

const statusLine = (status: ConnectionStatus, place: string | null) => {
  switch (status) {
    case 'waiting':
      return 'Waiting for Roblox Studio'
    case 'connected':
      // A place without a name yet reads "Connected to Roblox Studio".
      return `Connected to ${place ?? 'Roblox Studio'}`
    case 'reconnecting':
      return 'Reconnecting to Roblox Studio…'
  }
}

function Home() {
  useRendererMounted()
  const [place, setPlace] = useState<string | null>(null)
  const { settledConnStatus } = useStudioConnection((_projectKey, name) => setPlace(name))
  return (
    <main className={styles.home}>
      <Logo />
      <p className={styles.status} role="status">
        {statusLine(settledConnStatus, place)}
      </p>
    </main>
  )
}
