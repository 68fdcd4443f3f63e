import ButtonBase from '@mui/material/ButtonBase'
import type { MouseEvent, ReactNode } from 'react'
import { focusRing } from './fieldLook.ts'

interface Props {
  name: string
  title?: string
  isOn?: boolean
  /** Turns red under the pointer. */
  isDestructive?: boolean
  disabled?: boolean
  testId?: string
  onClick: (event: MouseEvent<HTMLElement>) => void
  children: ReactNode
}

/** A small icon inside a field or a row. Its press is its own: what lies around it doesn't hear of it. */
export const FieldButton = ({
  name,
  title = name,
  isOn,
  isDestructive,
  disabled,
  testId,
  onClick,
  children,
}: Props) => (
  <ButtonBase
    aria-label={name}
    data-testid={testId}
    aria-pressed={isOn}
    title={title}
    disabled={disabled}
    onClick={(event) => {
      event.stopPropagation()
      onClick(event)
    }}
    onDoubleClick={(event) => event.stopPropagation()}
    sx={{
      ...focusRing,
      flexShrink: 0,
      width: 22,
      height: 22,
      borderRadius: 'var(--radius-sm)',
      color: isOn ? 'var(--accent-main)' : 'text.secondary',
      '& svg': { fontSize: 15 },
      '&:hover': { color: isDestructive ? 'error.main' : 'text.primary' },
      '&:disabled': { opacity: 0.25 },
    }}
  >
    {children}
  </ButtonBase>
)
