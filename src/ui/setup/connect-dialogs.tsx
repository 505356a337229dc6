import type { ReactNode, RefObject } from 'react'
import { Button } from '../controls/button.tsx'
import { AlertDialog } from '../controls/dialog.tsx'
import { StudioConnectGuide } from './studio-connect-guide.tsx'

interface ConnectDialogProps {
  open: boolean
  onClose: () => void
  /** Where the user goes on writing. */
  finalFocus?: RefObject<HTMLElement | null>
}

interface RefusalProps extends ConnectDialogProps {
  title: string
  description: string
  children?: ReactNode
}

/** Why a message cannot be sent right now. */
const Refusal = ({ onClose, ...dialog }: RefusalProps) => (
  <AlertDialog
    {...dialog}
    onOpenChange={onClose}
    actions={
      <Button kind="primary" onClick={onClose}>
        Got it
      </Button>
    }
  />
)

export const StudioConnectDialog = (props: ConnectDialogProps) => (
  <Refusal
    {...props}
    title="Connect Roblox Studio"
    description="Orvane works inside an open place. Connect, then send again."
  >
    <StudioConnectGuide />
  </Refusal>
)

export const NoInternetDialog = (props: ConnectDialogProps) => (
  <Refusal
    {...props}
    title="No internet connection"
    description="Orvane needs the internet to work. Reconnect, then send again."
  />
)
