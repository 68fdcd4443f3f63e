import { readLocal, writeLocal } from '../../services/app/localValues.ts'
import { designTokens } from './tokens.ts'

export interface ColorToken {
  /** "--bg-paper" */
  variable: string
  label: string
  fallback: string
  /** Variables that always have the same value. */
  aliases: string[]
}
export interface RadiusToken {
  variable: string
  label: string
  fallback: number
}
export interface TokenValues {
  colors: Record<string, string>
  radii: Record<string, number>
}

const { bg, text, border, accent, semantic, radius } = designTokens
const storageKey = 'hesk-theme-override'
const shapeRadius = '--mui-shape-borderRadius'

const color = (name: string, label: string, fallback: string, ...aliases: string[]): ColorToken => ({
  variable: `--${name}`,
  label,
  fallback,
  aliases: aliases.map((alias) => `--${alias}`),
})
const palette = (name: string) => `mui-palette-${name}`

export const colorGroups: { label: string; tokens: ColorToken[] }[] = [
  {
    label: 'Backgrounds',
    tokens: [
      color('bg-default', 'Window', bg.default, 'bg-dark', palette('background-default')),
      color('bg-paper', 'Panels', bg.paper, 'bg-medium', palette('background-paper')),
      color('bg-elevated', 'Fields and cards', bg.elevated),
      color('bg-surface', 'Pressed and chosen', bg.surface, 'bg-light'),
    ],
  },
  {
    label: 'Text',
    tokens: [
      color('text-primary', 'Text', text.primary, palette('text-primary')),
      color('text-secondary', 'Notes', text.secondary, palette('text-secondary')),
      color('text-disabled', 'Disabled', text.disabled, palette('text-disabled')),
    ],
  },
  {
    label: 'Borders',
    tokens: [
      color('border-default', 'Lines', border.default, 'border', palette('divider')),
      color('border-subtle', 'Faint lines', border.subtle),
      color('border-strong', 'Strong lines', border.strong),
    ],
  },
  {
    label: 'Accent',
    tokens: [
      color('accent-main', 'Accent', accent.main, 'accent', palette('primary-main')),
      color('accent-hover', 'Under the pointer', accent.hover),
    ],
  },
  {
    label: 'Semantic',
    tokens: [
      color('semantic-success', 'Success', semantic.success, palette('success-main')),
      color('semantic-error', 'Error', semantic.error, 'danger', palette('error-main')),
      color('semantic-warning', 'Warning', semantic.warning, palette('warning-main')),
      color('semantic-info', 'Information', semantic.info, palette('info-main')),
    ],
  },
]
const colorTokens = colorGroups.flatMap(({ tokens }) => tokens)

export const radiusTokens: RadiusToken[] = [
  { variable: '--radius-xs', label: 'Very small', fallback: radius.xs },
  { variable: '--radius-sm', label: 'Small', fallback: radius.sm },
  { variable: '--radius-md', label: 'Buttons', fallback: radius.md },
  { variable: '--radius-lg', label: 'Cards', fallback: radius.lg },
  { variable: '--radius-xl', label: 'Dialogs', fallback: radius.xl },
]

const page = () => document.documentElement.style

export function applyColor(variable: string, value: string): void {
  // Half a colour, as while it is typed, would leave the window without any.
  const token = CSS.supports('color', value) && colorTokens.find((one) => one.variable === variable)
  if (!token) return
  for (const name of [variable, ...token.aliases]) page().setProperty(name, value)
}
export function applyRadius(variable: string, pixels: number): void {
  if (!radiusTokens.some((token) => token.variable === variable) || !Number.isFinite(pixels)) return
  page().setProperty(variable, `${pixels}px`)
  if (variable === '--radius-md') page().setProperty(shapeRadius, `${pixels}px`)
}

/** Only what is shown: what was saved comes back the next time. */
export function resetTokens(): void {
  const colors = colorTokens.flatMap(({ variable, aliases }) => [variable, ...aliases])
  for (const name of [...colors, ...radiusTokens.map(({ variable }) => variable), shapeRadius])
    page().removeProperty(name)
}

export const saveTokens = (values: TokenValues): boolean => writeLocal(storageKey, values)
export function applySavedTokens(): void {
  const { colors, radii } = readLocal<Partial<TokenValues>>(storageKey) ?? {}
  for (const [variable, value] of Object.entries(colors ?? {})) applyColor(variable, String(value))
  for (const [variable, pixels] of Object.entries(radii ?? {})) applyRadius(variable, Number(pixels))
}

/** What the window shows now. */
export function readTokens(): TokenValues {
  const styles = getComputedStyle(document.documentElement)
  const read = (variable: string) => styles.getPropertyValue(variable).trim()
  return {
    colors: Object.fromEntries(colorTokens.map(({ variable, fallback }) => [variable, read(variable) || fallback])),
    radii: Object.fromEntries(
      radiusTokens.map(({ variable, fallback }) => {
        const pixels = Number.parseInt(read(variable), 10)
        return [variable, Number.isNaN(pixels) ? fallback : pixels]
      }),
    ),
  }
}
export const defaultTokens = (): TokenValues => ({
  colors: Object.fromEntries(colorTokens.map(({ variable, fallback }) => [variable, fallback])),
  radii: Object.fromEntries(radiusTokens.map(({ variable, fallback }) => [variable, fallback])),
})

/** As the design tokens are written down: {colors: {bg: {default …} …}, radii: {xs …}}. */
export function exportTokens({ colors, radii }: TokenValues): string {
  const groups: Record<string, Record<string, string>> = {}
  for (const { variable, fallback } of colorTokens) {
    const [group, name] = variable.slice(2).split('-') as [string, string]
    groups[group] = { ...groups[group], [name]: colors[variable] || fallback }
  }
  const sizes = radiusTokens.map(({ variable, fallback }) => [variable.split('-').at(-1), radii[variable] ?? fallback])
  return JSON.stringify({ colors: groups, radii: Object.fromEntries(sizes) }, null, 2)
}
