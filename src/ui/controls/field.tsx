import { type ComponentProps, type ReactNode, useId } from 'react'
import styles from './field.module.css'

interface FieldProps {
  /** Above the field; without one, give an aria-label. */
  label?: string
  hint?: string
  /** What is wrong and what to do about it; takes the place of the hint. */
  error?: string
}

interface TextFieldProps extends FieldProps, ComponentProps<'input'> {
  icon?: ReactNode
}

export function TextField({ label, hint, error, icon, className = '', ...rest }: TextFieldProps) {
  const id = useId()
  return (
    <Field id={id} disabled={rest.disabled} {...{ label, hint, error, icon }}>
      <input {...described(id, { hint, error })} {...rest} className={`${styles.input} ${className}`} />
    </Field>
  )
}

interface TextAreaProps extends FieldProps, ComponentProps<'textarea'> {}

/** Grows with its text. */
export function TextArea({ label, hint, error, className = '', ...rest }: TextAreaProps) {
  const id = useId()
  return (
    <Field id={id} disabled={rest.disabled} {...{ label, hint, error }}>
      <textarea
        rows={3}
        {...described(id, { hint, error })}
        {...rest}
        className={`${styles.input} ${styles.area} ${className}`}
      />
    </Field>
  )
}

const described = (id: string, { hint, error }: FieldProps) => ({
  id,
  'aria-describedby': hint || error ? `${id}-hint` : undefined,
  'aria-invalid': error ? true : undefined,
})

interface FieldFrameProps extends FieldProps {
  id: string
  icon?: ReactNode
  disabled?: boolean
  children: ReactNode
}

const Field = ({ id, label, hint, error, icon, disabled = false, children }: FieldFrameProps) => (
  <div className={styles.field}>
    {label && (
      <label className={styles.label} htmlFor={id}>
        {label}
      </label>
    )}
    <div className={styles.box} data-invalid={Boolean(error)} data-disabled={disabled}>
      {icon}
      {children}
    </div>
    {(error || hint) && (
      <p className={styles.hint} id={`${id}-hint`} role={error ? 'alert' : undefined}>
        {error ?? hint}
      </p>
    )}
  </div>
)
