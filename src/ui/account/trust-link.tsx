/*
 * Explains which Roblox profile data is read, as a small diagram above a disclosure with a table
 * of permissions. The content is fixed: editing the list changes what the user is told, not what
 * is requested. The diagram is decoration and hidden from screen readers.
 */
import { LogoMark } from '../base/brand.tsx'
import { IconAccount, IconLock } from '../base/icons.tsx'
import { Badge } from '../controls/badge.tsx'
import { Disclosure } from '../controls/disclosure.tsx'
import styles from './sign-in.module.css'

/**
 * The names serve as row keys, so they must differ. The badge has the success tone whatever the
 * risk says, which suits these entries because both are "Low".
 */
const PERMISSIONS = [
  { name: 'Read User ID', description: 'View your Roblox User ID to know who you are.', risk: 'Low' },
  {
    name: 'Read User Profile',
    description: 'View your username, display name, user avatar and profile link.',
    risk: 'Low',
  },
]

/** What Orvane may read of the user's Roblox profile. */
export const TrustLink = () => (
  <div className={styles.trust}>
    <div className={styles.diagram} aria-hidden>
      <LogoMark variant="app" />
      <IconLock size={14} />
      <span className={styles.person}>
        <IconAccount size={18} />
      </span>
    </div>
    <Disclosure label="Your profile" className={styles.toggle} opens>
      <table className={styles.permissions}>
        <thead>
          <tr>
            <th>Permission</th>
            <th>Description</th>
            <th>Risk level</th>
          </tr>
        </thead>
        <tbody>
          {PERMISSIONS.map(({ name, description, risk }) => (
            <tr key={name}>
              <td>{name}</td>
              <td>{description}</td>
              <td>
                <Badge tone="success">{risk}</Badge>
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </Disclosure>
  </div>
)
