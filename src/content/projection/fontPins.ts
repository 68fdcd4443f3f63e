import type { Layer } from '../../layers/layer.ts'
import type { FontPin } from '../../model/records.ts'
import type { DegradedFlag } from './prepareBlocks.ts'

export const fontPinKey = ({ family, weight, style }: FontPin): string => `${family.toLowerCase()}|${weight}|${style}`
const inCanonicalOrder = (fonts: readonly FontPin[]) =>
  fonts.toSorted((a, b) => (fontPinKey(a) < fontPinKey(b) ? -1 : 1))

/** The faces that texts ask for, each once. */
export function facesOf(layers: readonly Layer[]): FontPin[] {
  const faces = layers.flatMap(({ text }) => {
    if (typeof text?.fontFamily !== 'string' || !text.fontFamily) return []
    const weight = text.fontWeight === 'bold' ? 700 : Number(text.fontWeight) || 400
    return { family: text.fontFamily, weight, style: text.fontStyle === 'italic' ? 'italic' : 'normal' }
  })
  return inCanonicalOrder([...new Map(faces.map((face) => [fontPinKey(face), face])).values()])
}

/** A substitute is pinned under the name of the face that was asked for: that is how its return is noticed. */
export function pinSlideFonts(layers: readonly Layer[], available: readonly FontPin[]) {
  const ordered = inCanonicalOrder(available)
  const flags = new Set<DegradedFlag>()
  const fonts = facesOf(layers).flatMap((face): FontPin | [] => {
    const same = ordered.find((font) => fontPinKey(font) === fontPinKey(face))
    if (same) return { ...same }
    const substitute = ordered.find(({ family }) => family.toLowerCase() === face.family.toLowerCase()) ?? ordered[0]
    flags.add(substitute ? 'font-substituted' : 'font-unpinned')
    return substitute ? { ...substitute, ...face, substituted: true } : []
  })
  return { fonts, flags: [...flags] }
}
