import styles from './agent-working-orb.module.css'
import type { OrbState } from './states.ts'

const DOTS = Array.from({ length: 8 }, (_, i) => {
  const angle = (i / 8) * 2 * Math.PI
  return { cx: 10 + 6.5 * Math.cos(angle), cy: 10 + 6.5 * Math.sin(angle), opacity: 0.25 + (0.75 * i) / 7 }
})

/** The small sign of life beside whatever the agent is doing. */
export const AgentWorkingOrb = ({ state }: { state: OrbState }) => (
  <svg className={styles.orb} data-state={state} viewBox="0 0 20 20" aria-hidden>
    {DOTS.map((dot) => (
      <circle key={dot.opacity} r={1.25} {...dot} />
    ))}
  </svg>
)
