import { useEffect, useState } from 'react'
import styles from './agent-working-orb.module.css'
import { ORB_SWAP_MS, type OrbState } from './states.ts'
import { ThinkingOrb } from './thinking-orb.tsx'

/** The orb of a live row. It cross-fades between states; of those asked for during a fade, the last comes next. */
export function AgentWorkingOrb({ state }: { state: OrbState }) {
  const [{ shown, outgoing }, setStates] = useState<{ shown: OrbState; outgoing?: OrbState }>({ shown: state })
  if (!outgoing && state !== shown) setStates({ shown: state, outgoing: shown })

  useEffect(() => {
    if (!outgoing) return
    const timer = setTimeout(() => setStates({ shown }), ORB_SWAP_MS)
    return () => clearTimeout(timer)
  }, [shown, outgoing])

  const layer = (of: OrbState, phase: string) => (
    <ThinkingOrb key={of} state={of} size={20} dots={1.15} dotSize={1.1} data-phase={phase} />
  )
  return (
    <span className={styles.orb} data-state={shown} aria-hidden>
      {[outgoing && layer(outgoing, 'outgoing'), layer(shown, outgoing ? 'incoming' : 'current')]}
    </span>
  )
}
