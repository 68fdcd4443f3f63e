export interface Dimension {
  magnitude?: number
  unit?: string
}
export interface Color {
  rgbColor?: { red?: number; green?: number; blue?: number }
  themeColor?: string
}
/** Fills name their colour directly or, like texts, as an opaque one. */
export type OptionalColor = Color & { opaqueColor?: Color }
interface Paint {
  propertyState?: string
  solidFill?: { color?: OptionalColor }
  stretchedPictureFill?: { contentUrl?: string }
}
export interface TextRun {
  content?: string
  style?: {
    fontFamily?: string
    fontSize?: Dimension
    bold?: boolean
    italic?: boolean
    foregroundColor?: OptionalColor
  }
}
export interface TextElement {
  paragraphMarker?: { style?: { alignment?: string } }
  textRun?: TextRun
  autoText?: TextRun
}
interface Sides {
  width?: Dimension
  height?: Dimension
}
export interface PageElement {
  objectId?: string
  title?: string
  size?: Sides
  /** What is zero is left out. */
  transform?: Partial<Record<'scaleX' | 'scaleY' | 'shearX' | 'shearY' | 'translateX' | 'translateY', number>> & {
    unit?: string
  }
  image?: { contentUrl?: string }
  shape?: {
    shapeType?: string
    text?: { textElements?: TextElement[] }
    shapeProperties?: { shapeBackgroundFill?: Paint }
  }
  [kind: string]: unknown
}
export interface Page {
  objectId: string
  pageElements?: PageElement[]
  pageProperties?: { pageBackgroundFill?: Paint }
}
/** What is read here of a presentation, under Google's names. */
export interface Presentation {
  pageSize?: Sides
  slides?: Page[]
}
