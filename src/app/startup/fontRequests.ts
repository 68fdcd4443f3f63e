import type { Layer } from '../../layers/layer.ts'
import type { StructuredText, TextStyle } from '../../text/textValue.ts'

export interface WantedFace {
  family: string
  weight: number | string
  style: string
}
const faceOf = ({ fontFamily, fontWeight, fontStyle }: TextStyle): WantedFace[] =>
  fontFamily ? [{ family: fontFamily, weight: fontWeight ?? 400, style: fontStyle ?? 'normal' }] : []

const stylesOf = (text: StructuredText | undefined): TextStyle[] =>
  (text?.lines ?? []).flatMap((line) =>
    [line, ...line.words, ...line.words.flatMap((word) => word.characters ?? [])].flatMap(({ style }): TextStyle[] =>
      style ? [style] : [],
    ),
  )

const faceKey = ({ family, weight, style }: WantedFace): string => `${family}::${weight}::${style}`

/** Every face that the texts of these layers are set in, each once, by its key. */
export function wantedFaces(layers: readonly Layer[]): Map<string, WantedFace> {
  const texts = layers.flatMap(({ type, text }) => (type === 'text' && text ? [text] : []))
  const styles = texts.flatMap((text) => [text as TextStyle, ...stylesOf(text.structuredText)])
  return new Map(styles.flatMap(faceOf).map((face) => [faceKey(face), face]))
}
