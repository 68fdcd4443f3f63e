export { componentOverrides } from './componentOverrides.ts'
export { livePalette, livePaletteLight, type LivePalette } from './livePalette.ts'
export { createAppTheme, editorTheme, typographyScale } from './themes.ts'
export { designTokens } from './tokens.ts'
