export const designTokens = {
  bg: { default: '#1e1e1e', paper: '#252526', elevated: '#2a2a2a', surface: '#3a3a3a' },
  text: { primary: '#ffffff', secondary: '#cccccc', disabled: '#888888' },
  border: { default: '#3e3e42', subtle: '#333333', strong: '#555555' },
  accent: { main: '#4a9eff', hover: '#6bb3ff' },
  semantic: { success: '#4caf50', error: '#f44336', warning: '#ff9800', info: '#2196f3' },
  timeline: {
    in: '#3fb68b',
    inFill: 'rgba(63,182,139,0.28)',
    out: '#e0a040',
    outFill: 'rgba(224,160,64,0.28)',
    overrun: '#e5534b',
    overrunHatch: 'repeating-linear-gradient(135deg, rgba(229,83,75,0.45) 0 4px, transparent 4px 8px)',
    holdHatch: 'repeating-linear-gradient(135deg, rgba(255,255,255,0.07) 0 4px, transparent 4px 8px)',
  },
  radius: { xs: 2, sm: 4, md: 6, lg: 8, xl: 12, pill: 9999 },
  shadow: {
    panel: '0 1px 3px rgba(0,0,0,0.3)',
    dropdown: '0 4px 12px rgba(0,0,0,0.4)',
    modal: '0 20px 40px rgba(0,0,0,0.5)',
  },
  typography: {
    fontFamily: "-apple-system, BlinkMacSystemFont, 'Segoe UI', Roboto, sans-serif",
    size: { xs: 11, sm: 12, md: 13, lg: 14, xl: 16 },
  },
} as const

const px = (value: number) => `${value}px`

/** The tokens for style sheets and for screens that don't use the kit's components. */
export function tokenVariables(): Record<string, string> {
  const { bg, text, border, accent, semantic, radius, shadow, typography } = designTokens
  const groups = { bg, text, border, accent, semantic, shadow }
  const colours = Object.entries(groups).flatMap(([group, tokens]) =>
    Object.entries(tokens).map(([name, value]) => [`--${group}-${name}`, value]),
  )
  const { pill: _pill, ...radii } = radius
  return {
    ...Object.fromEntries(colours),
    ...Object.fromEntries(Object.entries(radii).map(([name, value]) => [`--radius-${name}`, px(value)])),
    ...Object.fromEntries(Object.entries(typography.size).map(([name, value]) => [`--font-size-${name}`, px(value)])),
    '--font-family': typography.fontFamily,
    '--bg-dark': bg.default,
    '--bg-medium': bg.paper,
    '--bg-light': bg.surface,
    '--accent': accent.main,
    '--border': border.default,
    '--danger': semantic.error,
  }
}
