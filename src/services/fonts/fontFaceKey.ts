export interface FontFaceSpec {
  family: string
  weight?: number | string
  style?: string
}

export function normalizeFontWeight(weight: number | string | null | undefined): number {
  if (weight === 'bold') return 700
  const number = Number(weight || 400)
  return Number.isFinite(number) ? Math.min(1000, Math.max(1, number)) : 400
}
export const isSlanted = (style: string | null | undefined): boolean => style === 'italic' || style === 'oblique'
export const normalizeFamily = (family: string): string => family.trim().toLowerCase()
export const fontFaceKey = ({ family, weight, style }: FontFaceSpec): string =>
  `${normalizeFamily(family)}|${normalizeFontWeight(weight)}|${isSlanted(style) ? 'italic' : 'normal'}`
