import { message } from './codec.ts'
import {
  Capitalization,
  LineMaskStyle,
  LineStyle,
  ParagraphAlignment,
  TextListNumberType,
  TextScaleBehavior,
  VerticalAlignment,
} from './enumerations.ts'
import { optional, repeated, type MessageOf } from './fields.ts'
import { BackgroundEffect, Color, Gradient, Margins, Range, Shadow } from './shared.ts'

const Font = message({
  name: [1, 'string'],
  size: [2, 'double'],
  italic: [4, 'bool'],
  bold: [8, 'bool'],
  family: [9, 'string'],
  face: [10, 'string'],
})

const TextLine = message({ style: [1, LineStyle] })

const TextGradientFill = message({ gradient: [1, Gradient] })

const CutOutFill = message({})

const MediaFill = message({})

const TabStop = message({ location: [1, 'double'], alignment: [2, ParagraphAlignment] })

export const TextList = message({
  isEnabled: [1, 'bool'],
  numberType: [2, TextListNumberType],
  prefix: [3, 'string'],
  postfix: [4, 'string'],
  startingNumber: [5, 'int32'],
})

const ParagraphStyle = message({
  alignment: [1, ParagraphAlignment],
  firstLineHeadIndent: [2, 'double'],
  headIndent: [3, 'double'],
  tailIndent: [4, 'double'],
  lineHeightMultiple: [5, 'double'],
  maximumLineHeight: [6, 'double'],
  minimumLineHeight: [7, 'double'],
  lineSpacing: [8, 'double'],
  paragraphSpacing: [9, 'double'],
  paragraphSpacingBefore: [10, 'double'],
  tabStops: [11, TabStop, repeated],
  defaultTabInterval: [12, 'double'],
  textList: [13, TextList],
  textLists: [14, TextList, repeated],
})

export const CustomAttribute = message({
  range: [1, Range],
  capitalization: [2, Capitalization, optional],
  originalFontSize: [3, 'double', optional],
  fontScaleFactor: [4, 'double', optional],
  textGradientFill: [5, TextGradientFill],
  shouldPreserveForegroundColor: [6, 'bool', optional],
  chord: [7, 'string', optional],
  cutOutFill: [8, CutOutFill],
  mediaFill: [9, MediaFill],
  backgroundEffect: [10, BackgroundEffect],
})

export const Graphics_Text_Attributes = message({
  font: [1, Font],
  capitalization: [2, Capitalization],
  textSolidFill: [3, Color],
  textGradientFill: [14, TextGradientFill],
  cutOutFill: [16, CutOutFill],
  mediaFill: [17, MediaFill],
  backgroundEffect: [18, BackgroundEffect],
  underlineStyle: [4, TextLine],
  underlineColor: [5, Color],
  paragraphStyle: [6, ParagraphStyle],
  kerning: [7, 'double'],
  superscript: [8, 'int32'],
  strikethroughStyle: [9, TextLine],
  strikethroughColor: [10, Color],
  strokeWidth: [11, 'double'],
  strokeColor: [12, Color],
  customAttributes: [13, CustomAttribute, repeated],
  backgroundColor: [15, Color],
})
export type Graphics_Text_Attributes = MessageOf<typeof Graphics_Text_Attributes>

const ChordPro = message({ enabled: [1, 'bool'] })

export const Graphics_Text = message({
  attributes: [3, Graphics_Text_Attributes],
  shadow: [4, Shadow],
  rtfData: [5, 'bytes'],
  verticalAlignment: [6, VerticalAlignment, { alwaysWritten: true }],
  scaleBehavior: [7, TextScaleBehavior],
  margins: [8, Margins],
  isSuperscriptStandardized: [9, 'bool'],
  transform: [10, 'int32'],
  transformDelimiter: [11, 'string', { schemaName: 'transformDelimiter' }],
  chordPro: [12, ChordPro],
})
export type Graphics_Text = MessageOf<typeof Graphics_Text>

export const TextLineMask = message({
  enabled: [1, 'bool'],
  heightOffset: [2, 'double'],
  verticalOffset: [3, 'double'],
  maskStyle: [4, LineMaskStyle],
  widthOffset: [5, 'double'],
  horizontalOffset: [6, 'double'],
})
export type TextLineMask = MessageOf<typeof TextLineMask>
