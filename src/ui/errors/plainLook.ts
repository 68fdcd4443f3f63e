import type { CSSProperties } from 'react'

/** For screens of plain elements, which need neither the theme nor its controls. */
export const plainScreen: CSSProperties = {
  position: 'fixed',
  inset: 0,
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  gap: 16,
  padding: 24,
  background: '#1e1e20',
  color: '#f2f2f2',
  font: '14px/1.5 system-ui, sans-serif',
  textAlign: 'center',
}
export const plainButton: CSSProperties = {
  padding: '8px 18px',
  borderRadius: 6,
  border: '1px solid #555',
  background: 'transparent',
  color: 'inherit',
  font: 'inherit',
  cursor: 'pointer',
}
