import type { CSSProperties, ReactNode } from 'react'
import styles from './skeleton.module.css'

interface SkeletonProps {
  className?: string
  width?: CSSProperties['width']
  height?: CSSProperties['height']
  radius?: CSSProperties['borderRadius']
  style?: CSSProperties
  /** Says what is loading. */
  label?: string
}

/** Holds the place of something that loads. */
export const Skeleton = ({ className = '', width, height, radius, style, label = 'Loading' }: SkeletonProps) => (
  <div
    role="status"
    aria-label={label}
    className={`${styles.skeleton} ${className}`}
    style={{ width, height, borderRadius: radius, ...style }}
  />
)

export const SkeletonStack = ({ className, children }: { className?: string; children: ReactNode }) => (
  <div className={['skeleton-stack', className].filter(Boolean).join(' ')}>{children}</div>
)
