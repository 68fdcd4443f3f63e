/** Colours, fonts and curves as design manifests write them. */
export type ManifestColor = string | { hex?: string; r?: number; g?: number; b?: number } | null | undefined

export function colorValueToHex(value: ManifestColor): string {
  if (typeof value === 'string') return value
  if (value?.hex) return value.hex
  const channels = [value?.r, value?.g, value?.b]
  if (!channels.every((channel) => typeof channel === 'number')) return '#000000'
  return `#${channels.map((channel) => Math.round(channel).toString(16).padStart(2, '0')).join('')}`
}

const weightWords: Record<string, number> = {
  thin: 100,
  hairline: 100,
  extralight: 200,
  ultralight: 200,
  light: 300,
  regular: 400,
  normal: 400,
  medium: 500,
  semibold: 600,
  demibold: 600,
  bold: 700,
  extrabold: 800,
  ultrabold: 800,
  black: 900,
  heavy: 900,
}
const italicEnding = /(italic|oblique|it)$/i
const splitWords = (name: string) => name.replace(/([a-z])([A-Z])/g, '$1 $2')

export interface ParsedFont {
  family: string
  style: 'normal' | 'italic'
  weight: number
}
/** The family, style and weight in a PostScript name such as OpenSans-BoldItalic. */
export function parsePostScriptFontName(name: string): ParsedFont {
  const [first = '', ...rest] = name.split('-')
  const words = `${splitWords(first)} ${rest.join('')}`.split(/[\s-]+/).filter(Boolean)
  const font: ParsedFont = { family: '', style: 'normal', weight: 400 }
  const kept: string[] = []
  for (const word of words.toReversed()) {
    const isItalic = italicEnding.test(word)
    const left = isItalic ? word.replace(italicEnding, '') : word
    if (isItalic) font.style = 'italic'
    const weight = weightWords[left.toLowerCase()]
    if (weight) font.weight = weight
    else if (left) kept.unshift(isItalic ? left[0]!.toUpperCase() + left.slice(1) : left)
  }
  return { ...font, family: kept.join(' ') || name }
}

export interface CurvePoint {
  input: number
  output: number
}
export type Channel = 'composite' | 'red' | 'green' | 'blue'
const channelNames: Record<string, Channel> = {
  rgb: 'composite',
  composite: 'composite',
  master: 'composite',
  red: 'red',
  r: 'red',
  green: 'green',
  g: 'green',
  blue: 'blue',
  b: 'blue',
}
export const channelOf = (name: unknown): Channel | undefined => channelNames[String(name).toLowerCase()]

/** Lists of two numbers name the output first. */
export const curvePoints = (points: unknown): CurvePoint[] =>
  (Array.isArray(points) ? points : []).map((point: CurvePoint | [number, number]) =>
    Array.isArray(point) ? { input: point[1], output: point[0] } : { input: point.input, output: point.output },
  )
