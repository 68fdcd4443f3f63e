import { formatCoordinate } from '../../geometry/pathTools.ts'

type Attributes = Record<string, string | number | null | undefined>
const escapes: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
const escaped = (text: string) => text.replace(/[&<>"]/g, (character) => escapes[character]!)

/** Attributes without a value are left out. */
export function element(name: string, attributes: Attributes, ...children: string[]): string {
  const written = Object.entries(attributes)
    .filter(([, value]) => value !== null && value !== undefined && value !== '')
    .map(([key, value]) => ` ${key}="${typeof value === 'number' ? formatCoordinate(value) : escaped(value!)}"`)
  const content = children.join('')
  return `<${name}${written.join('')}${content ? `>${content}</${name}>` : '/>'}`
}

/** Colours that are see-through themselves, apart: many programs know only six digits. */
export function paintAttributes(name: 'fill' | 'stroke' | 'stop', color: string, opacity = 1): Attributes {
  const digits = /^#([\da-f]{6})([\da-f]{2})$/i.exec(color)
  return {
    [name === 'stop' ? 'stop-color' : name]: digits ? `#${digits[1]}` : color,
    [`${name}-opacity`]: digits ? (opacity * parseInt(digits[2]!, 16)) / 255 : opacity,
  }
}

const cssBlendModes = new Set(
  (
    'multiply screen overlay darken lighten color-dodge color-burn hard-light soft-light difference exclusion ' +
    'hue saturation color luminosity'
  ).split(' '),
)
export const blendStyle = (mode: string | undefined): string | undefined =>
  mode && cssBlendModes.has(mode) ? `mix-blend-mode:${mode}` : undefined
