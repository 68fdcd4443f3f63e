import { createTheme, type Theme, type ThemeOptions } from '@mui/material/styles'
import { componentOverrides } from './componentOverrides.ts'
import { livePalette, livePaletteLight } from './livePalette.ts'
import { designTokens, tokenVariables } from './tokens.ts'

const { bg, text, border, accent, semantic, radius, typography } = designTokens
const { size } = typography

/** The text variants of both themes. */
export const typographyScale = {
  fontSize: size.md,
  h1: { fontSize: size.xl + 6, fontWeight: 600 },
  h2: { fontSize: size.xl + 4, fontWeight: 600 },
  h3: { fontSize: size.xl + 2, fontWeight: 600 },
  h4: { fontSize: size.xl, fontWeight: 600 },
  h5: { fontSize: size.lg + 1, fontWeight: 600 },
  h6: { fontSize: size.lg, fontWeight: 600 },
  subtitle1: { fontSize: size.md, fontWeight: 600 },
  subtitle2: { fontSize: size.sm, fontWeight: 600 },
  body1: { fontSize: size.md },
  body2: { fontSize: size.sm },
  caption: { fontSize: size.xs },
  overline: { fontSize: size.xs, letterSpacing: '0.08em' },
  button: { fontSize: size.md, textTransform: 'none' },
} satisfies ThemeOptions['typography']

const pageStyles = {
  ':root': tokenVariables(),
  '*': { scrollbarWidth: 'thin', scrollbarColor: `${border.default} transparent` },
}

export const editorTheme: Theme = createTheme({
  // The plain `true` ignores the chosen mode.
  cssVariables: { colorSchemeSelector: 'data' },
  defaultColorScheme: 'dark',
  colorSchemes: {
    light: false,
    dark: {
      palette: {
        primary: { main: accent.main },
        secondary: { main: '#f50057' },
        background: { default: bg.default, paper: bg.paper },
        text,
        divider: border.default,
        success: { main: semantic.success },
        error: { main: semantic.error },
        warning: { main: semantic.warning },
        info: { main: semantic.info },
      },
    },
  },
  shape: { borderRadius: radius.md },
  typography: { fontFamily: typography.fontFamily, ...typographyScale },
  components: { ...componentOverrides, MuiCssBaseline: { styleOverrides: pageStyles } },
})

/** The same style in the colours of the live screens. Build it once, not on every render. */
export function createAppTheme(mode: 'dark' | 'light' = 'dark'): Theme {
  const palette = mode === 'dark' ? livePalette : livePaletteLight
  return createTheme({
    palette: {
      mode,
      primary: { main: palette.accent },
      secondary: { main: palette.secondary },
      success: { main: palette.success },
      warning: { main: palette.warning },
      error: { main: palette.error },
      background: { default: palette.pageBg, paper: palette.surfaceElevated },
      text: { primary: palette.textPrimary, secondary: palette.textSecondary },
    },
    shape: { borderRadius: 8 },
    typography: {
      fontFamily: '"Inter", -apple-system, BlinkMacSystemFont, "Segoe UI", Roboto, sans-serif',
      ...typographyScale,
    },
    components: componentOverrides,
  })
}
