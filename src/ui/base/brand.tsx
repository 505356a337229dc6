/*
 * Draws the application's mark and name, a start-screen layout and profile pictures. LogoMark puts
 * one SVG into the page as markup and hands it two colours as CSS variables, so the same artwork
 * serves both variants. ProfileAvatar is independent of the mark and keeps the only state here,
 * the address of a picture that failed to load.
 */
import { type ReactNode, useState } from 'react'
import styles from './brand.module.css'
import artwork from './mark.svg?raw'
import { profileInitials } from './names.ts'

export type MarkVariant = 'app' | 'theme'

/** "app" is for the places where the mark stands for the application beside somebody else's. */
export const orvaneMarkColors = (variant: MarkVariant = 'app') =>
  variant === 'app'
    ? { tile: '#1c1c1f', glyph: '#f3f3f5' }
    : { tile: 'var(--accent)', glyph: 'var(--text-on-accent, #ffffff)' }

interface LogoMarkProps {
  className?: string
  /** Without a title the mark is decoration. */
  title?: string
  variant?: MarkVariant
}

/**
 * The default is "theme", unlike that of orvaneMarkColors, so a mark without a variant takes the
 * page's accent. An empty title counts as none and hides the mark from screen readers.
 */
export function LogoMark({ className = '', title, variant = 'theme' }: LogoMarkProps) {
  const { tile, glyph } = orvaneMarkColors(variant)
  return (
    <span
      className={`${styles.mark} ${className}`}
      style={{ '--mark-tile': tile, '--mark-glyph': glyph }}
      title={title}
      {...(title ? { role: 'img', 'aria-label': title } : { 'aria-hidden': true })}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: our own artwork, which the page's first picture shows too
      dangerouslySetInnerHTML={{ __html: artwork }}
    />
  )
}

interface LogoProps {
  className?: string
  markClassName?: string
  markOnly?: boolean
}

/**
 * The mark gets no title, so that the name written beside it is not announced twice.
 */
export const Logo = ({ className = '', markClassName, markOnly = false }: LogoProps) => (
  <span className={`${styles.logo} ${className}`}>
    <LogoMark className={markClassName} />
    {!markOnly && 'Orvane'}
  </span>
)

export const StartScreenBrand = ({ title, lockup }: { title: ReactNode; lockup: ReactNode }) => (
  <div className={styles.startScreen}>
    {lockup}
    {title}
  </div>
)

interface ProfileAvatarProps {
  avatarUrl?: string | null
  displayName?: string | null
  email?: string | null
  className?: string
  /** Shown in place of the initials. */
  fallback?: ReactNode
}

export function ProfileAvatar({ avatarUrl, displayName, email, className = '', fallback }: ProfileAvatarProps) {
  // The failed address is kept rather than a flag: when avatarUrl changes, the new picture is
  // tried at once without a reset.
  const [failedUrl, setFailedUrl] = useState<string>()
  // False for a null or empty address too. Below, false becomes undefined so that React leaves the
  // data-picture attribute out instead of writing "false".
  const hasPicture = Boolean(avatarUrl) && avatarUrl !== failedUrl
  return (
    <span className={`${styles.avatar} ${className}`} aria-hidden data-picture={hasPicture || undefined}>
      {avatarUrl && hasPicture ? (
        <img src={avatarUrl} alt="" referrerPolicy="no-referrer" onError={() => setFailedUrl(avatarUrl)} />
      ) : (
        (fallback ?? profileInitials(displayName, email))
      )}
    </span>
  )
}
