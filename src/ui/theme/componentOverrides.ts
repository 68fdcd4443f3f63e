import type { ThemeOptions } from '@mui/material/styles'
import { designTokens } from './tokens.ts'

const { shadow, typography } = designTokens
const { size } = typography

/** By variable, so that whoever changes a token sees it at once; live screens of other windows have only the value. */
const byVariable = <Name extends string>(group: string, tokens: Record<Name, string | number>) =>
  Object.fromEntries(
    Object.entries<string | number>(tokens).map(([name, value]) => [
      name,
      `var(--${group}-${name}, ${typeof value === 'number' ? `${value}px` : value})`,
    ]),
  ) as Record<Name, string>
const bg = byVariable('bg', designTokens.bg)
const text = byVariable('text', designTokens.text)
const border = byVariable('border', designTokens.border)
const accent = byVariable('accent', designTokens.accent)
const radius = byVariable('radius', designTokens.radius)
const line = `1px solid ${border.default}`

/** How the kit's components look on every screen. */
export const componentOverrides: ThemeOptions['components'] = {
  MuiDialog: {
    styleOverrides: {
      paper: {
        backgroundColor: bg.paper,
        backgroundImage: 'none',
        border: line,
        borderRadius: radius.xl,
        boxShadow: shadow.modal,
      },
    },
  },
  MuiPopover: { styleOverrides: { paper: { backgroundColor: bg.paper, backgroundImage: 'none' } } },
  // The browser's own choice is Arial, which becomes another font once a slide has loaded one of that name.
  MuiButtonBase: { styleOverrides: { root: { fontFamily: 'inherit' } } },
  MuiButton: {
    // It would stay as a grey blot on a button that has the focus back from its menu.
    defaultProps: { disableFocusRipple: true },
    styleOverrides: {
      root: {
        borderRadius: radius.md,
        textTransform: 'none',
        fontWeight: 500,
        '&:focus-visible': { outline: `2px solid ${accent.hover}`, outlineOffset: 1 },
      },
    },
  },
  MuiIconButton: {
    styleOverrides: { root: { color: text.secondary, '&:hover': { backgroundColor: 'rgba(255,255,255,0.06)' } } },
  },
  MuiOutlinedInput: {
    styleOverrides: {
      root: ({ theme }) => ({
        backgroundColor: bg.elevated,
        borderRadius: radius.sm,
        fontSize: size.md,
        '& .MuiOutlinedInput-notchedOutline': { borderColor: border.default },
        '&:hover .MuiOutlinedInput-notchedOutline': { borderColor: border.strong },
        '&.Mui-focused .MuiOutlinedInput-notchedOutline': {
          borderColor: (theme.vars ?? theme).palette.primary.main,
        },
      }),
      input: { fontSize: size.md },
    },
  },
  MuiInputLabel: { styleOverrides: { root: { fontSize: size.md } } },
  MuiFormControlLabel: { styleOverrides: { label: { fontSize: size.md } } },
  MuiTextField: { defaultProps: { variant: 'outlined', size: 'small' } },
  MuiSelect: { styleOverrides: { select: { backgroundColor: bg.elevated, borderRadius: radius.sm } } },
  MuiMenu: {
    styleOverrides: {
      paper: { backgroundColor: bg.paper, border: line, borderRadius: radius.lg, boxShadow: shadow.dropdown },
    },
  },
  MuiDialogContent: { styleOverrides: { root: { padding: '8px 24px' } } },
  MuiDialogActions: { styleOverrides: { root: { padding: '14px 24px' } } },
  MuiMenuItem: {
    styleOverrides: {
      root: {
        borderRadius: radius.sm,
        margin: '2px 4px',
        '&:hover': { backgroundColor: bg.elevated },
        '&.Mui-selected, &.Mui-selected:hover': { backgroundColor: bg.surface },
        '& .MuiListItemText-primary, & .MuiListItemText-secondary': { fontSize: 'inherit' },
      },
    },
  },
  MuiTooltip: {
    styleOverrides: {
      tooltip: { backgroundColor: bg.surface, border: line, fontSize: size.sm, borderRadius: radius.sm },
    },
  },
  MuiChip: { styleOverrides: { root: { borderRadius: radius.pill } } },
  MuiDivider: { styleOverrides: { root: { borderColor: border.default } } },
  MuiSlider: {
    styleOverrides: { root: ({ theme }) => ({ color: (theme.vars ?? theme).palette.primary.main }) },
  },
}
