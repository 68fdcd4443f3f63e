/** Of every field in a panel: its label stands in the same box, so that two fit side by side. */
export const fieldLook = {
  display: 'flex',
  alignItems: 'center',
  gap: 0.75,
  minWidth: 0,
  height: 28,
  px: 1,
  fontSize: 'var(--font-size-sm)',
  color: 'text.primary',
  bgcolor: 'var(--bg-elevated)',
  border: '1px solid var(--border-default)',
  borderRadius: 'var(--radius-sm)',
  '&:hover': { borderColor: 'var(--border-strong)' },
  '&:focus-within': { borderColor: 'var(--accent-main)' },
  '&:has(input:disabled)': { opacity: 0.5 },
} as const

export const focusRing = { '&:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: -2 } } as const

export const inputLook = {
  flex: 1,
  width: 0,
  minWidth: 0,
  height: '100%',
  p: 0,
  font: 'inherit',
  color: 'inherit',
  bgcolor: 'transparent',
  border: 0,
  outline: 0,
} as const

export const labelLook = { flexShrink: 0, color: 'text.secondary', whiteSpace: 'nowrap', userSelect: 'none' } as const
