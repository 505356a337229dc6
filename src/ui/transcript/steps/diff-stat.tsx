import styles from './diff-stat.module.css'

/** Lines added and removed; nothing when there are none. */
export const DiffStat = ({ added, removed }: { added: number; removed: number }) =>
  (added > 0 || removed > 0) && (
    <span className={styles.stat} role="img" aria-label={`${added} added, ${removed} removed`}>
      {added > 0 && <span className={styles.added}>+{added}</span>}
      {removed > 0 && <span className={styles.removed}>−{removed}</span>}
    </span>
  )
