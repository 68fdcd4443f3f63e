import ChevronRight from '@mui/icons-material/ChevronRight'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { useState, type ReactNode } from 'react'
import { focusRing } from './fieldLook.ts'

interface Holding {
  children: ReactNode
}

/** Fields one below the other; a long word in one of them doesn't widen the panel. */
export const stackLook = { display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 0.75 } as const

/** Two fields side by side. */
export const Pair = ({ children }: Holding) => (
  <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(2, minmax(0, 1fr))', gap: 1 }}>{children}</Box>
)

export const Hint = ({ children, isWarning = false }: Holding & { isWarning?: boolean }) => (
  <Box sx={{ fontSize: 'var(--font-size-xs)', color: isWarning ? 'warning.main' : 'text.secondary' }}>{children}</Box>
)

/** Above a group of fields. */
export const Caption = ({ children }: Holding) => (
  <Box sx={{ mt: 0.25, fontSize: 'var(--font-size-xs)', fontWeight: 600, color: 'text.secondary' }}>{children}</Box>
)

/** A name on the left for controls that show none themselves. */
export const FieldRow = ({ label, children }: Holding & { label: string }) => (
  <Box
    sx={{
      display: 'flex',
      alignItems: 'center',
      justifyContent: 'space-between',
      gap: 1,
      minHeight: 28,
      height: 'max-content',
    }}
  >
    <Box sx={{ flexShrink: 0, fontSize: 'var(--font-size-sm)', color: 'text.secondary' }}>{label}</Box>
    {children}
  </Box>
)

/** The first control takes the room that the buttons behind it leave. */
export const WithButtons = ({ children }: Holding) => (
  <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.5, '& > :not(* + *)': { flex: 1, minWidth: 0 } }}>
    {children}
  </Box>
)

interface DisclosureProps extends Holding {
  title: string
  /** Where the title alone doesn't say what opens. */
  name?: string
  tooltip?: string
  isOpenAtFirst?: boolean
}

/** Fields that exist only while their title is opened. */
export function Disclosure({ title, name, tooltip, isOpenAtFirst = false, children }: DisclosureProps) {
  const [isOpen, setIsOpen] = useState(isOpenAtFirst)
  return (
    <>
      <ButtonBase
        aria-label={name}
        aria-expanded={isOpen}
        title={tooltip}
        onClick={() => setIsOpen(!isOpen)}
        sx={{
          ...focusRing,
          justifyContent: 'start',
          height: 26,
          fontSize: 'var(--font-size-xs)',
          fontWeight: 600,
          color: 'text.secondary',
        }}
      >
        <ChevronRight sx={{ ml: -0.5, fontSize: 16, transform: isOpen ? 'rotate(90deg)' : 'none' }} />
        {title}
      </ButtonBase>
      {isOpen && children}
    </>
  )
}
