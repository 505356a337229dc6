import { type ReactElement, type Ref, useImperativeHandle, useState } from 'react'
import { clamp } from '../../../shared/numbers.ts'
import { useInstanceId } from '../instance-id.ts'
import { lazyModule, useLazyModule } from '../lazy-module.ts'
import type { BeamOptions } from './beam-light.tsx'
import styles from './border-beam.module.css'

const lightModule = lazyModule(() => import('./beam-light.tsx'))

interface BorderBeamProps extends BeamOptions {
  active?: boolean
  /** From 0 to 1. */
  strength?: number
  className?: string
  ref?: Ref<HTMLDivElement>
  children: ReactElement
}

/** An animated glow around one element. The element stays mounted while the glow loads, comes and goes. */
export function BorderBeam({
  active = true,
  strength = 1,
  className = '',
  ref,
  children,
  ...options
}: BorderBeamProps) {
  const id = useInstanceId()
  const [host, setHost] = useState<HTMLDivElement | null>(null)
  useImperativeHandle(ref, () => host as HTMLDivElement, [host])

  // A style sheet that comes or goes restyles the whole page, so it is added once, when first needed.
  const [wasActive, setWasActive] = useState(active)
  if (active && !wasActive) setWasActive(true)
  const light = useLazyModule(lightModule, wasActive)

  return (
    <>
      {light && host && wasActive && <light.BeamLight id={id} host={host} active={active} {...options} />}
      <div
        ref={setHost}
        className={`${styles.host} ${className}`}
        data-beam={id}
        style={{ '--beam-strength': clamp(strength) }}
      >
        {children}
        <div data-beam-bloom="" />
      </div>
    </>
  )
}
