export interface LivePalette {
  accent: string
  secondary: string
  success: string
  warning: string
  error: string
  pageBg: string
  surfaceElevated: string
  zoneBg: string
  textPrimary: string
  textSecondary: string
}

/** The live screens are darker than the editor: they are read in a dim room. */
export const livePalette: LivePalette = {
  accent: '#4a9eff',
  secondary: '#b388ff',
  success: '#3fb68b',
  warning: '#e0a040',
  error: '#e5534b',
  pageBg: '#141416',
  surfaceElevated: '#232327',
  zoneBg: '#1b1b1e',
  textPrimary: '#ffffff',
  textSecondary: '#b8b8c0',
}
export const livePaletteLight: LivePalette = {
  accent: '#1769c2',
  secondary: '#6a3fc4',
  success: '#1f7d5a',
  warning: '#9a6412',
  error: '#c2332b',
  pageBg: '#f4f4f6',
  surfaceElevated: '#ffffff',
  zoneBg: '#e9e9ed',
  textPrimary: '#17171a',
  textSecondary: '#55555e',
}
