import { expect, it } from 'vitest'
import { createAppTheme, editorTheme } from './themes.ts'
import { tokenVariables } from './tokens.ts'

it('publishes the tokens with units', () => {
  expect(tokenVariables()).toMatchObject({
    '--radius-md': '6px',
    '--font-size-md': '13px',
    '--bg-dark': '#1e1e1e',
    '--shadow-panel': '0 1px 3px rgba(0,0,0,0.3)',
  })
})

it('makes the editor dark, with colours that style sheets can read', () => {
  expect(editorTheme.palette.mode).toBe('dark')
  expect(editorTheme.vars?.palette.error.main).toContain('var(--')
  expect(editorTheme.typography.h1.fontSize).toBe(22)
})

it.each([
  [undefined, 'dark', '#141416'],
  ['light', 'light', '#f4f4f6'],
] as const)('makes the live theme (%s)', (given, mode, background) => {
  const theme = createAppTheme(given)
  expect(theme.palette.mode).toBe(mode)
  expect(theme.palette.background.default).toBe(background)
  expect(theme.shape.borderRadius).toBe(8)
  expect(theme.typography.fontFamily).toMatch(/^"Inter"/)
})
