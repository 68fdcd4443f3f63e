import { Carried, message } from './codec.ts'
import { Slide_Element_DataLink } from './dataLinks.ts'
import { FlipMode, ShapeType } from './enumerations.ts'
import { repeated, type MessageOf } from './fields.ts'
import { Media } from './media.ts'
import { Bounds, Color, Gradient, Point, Shadow, Size, URL, UUID } from './shared.ts'
import { Graphics_Text, Graphics_Text_Attributes, TextLineMask } from './text.ts'

const BezierPoint = message({ point: [1, Point], q0: [2, Point], q1: [3, Point], curved: [4, 'bool'] })

const RoundedRectangle = message({ roundness: [1, 'double'] })

const Polygon = message({ numberSides: [1, 'uint32'] })

const Star = message({ innerRadius: [1, 'double'], numberPoints: [2, 'uint32'] })

const Shape = message({
  type: [1, ShapeType],
  roundedRectangle: [2, RoundedRectangle],
  polygon: [3, Polygon],
  star: [4, Star],
})

const Path = message({ closed: [1, 'bool'], points: [2, BezierPoint, repeated], shape: [3, Shape] })

export const Graphics_Fill = message({
  color: [1, Color],
  gradient: [2, Gradient],
  media: [3, Media],
  enable: [4, 'bool'],
  backgroundEffect: [8, Carried],
})
export type Graphics_Fill = MessageOf<typeof Graphics_Fill>

const Stroke = message({ style: [1, 'int32'], width: [2, 'double'], color: [3, Color], enable: [5, 'bool'] })

export const Graphics_Element = message({
  uuid: [1, UUID],
  name: [2, 'string'],
  bounds: [3, Bounds],
  rotation: [4, 'double'],
  opacity: [5, 'double'],
  locked: [6, 'bool'],
  aspectRatioLocked: [7, 'bool'],
  path: [8, Path],
  fill: [9, Graphics_Fill],
  stroke: [10, Stroke],
  shadow: [11, Shadow],
  feather: [12, Carried],
  text: [13, Graphics_Text],
  textLineMask: [14, TextLineMask],
  flipMode: [15, FlipMode, { schemaName: 'flipMode' }],
  hidden: [16, 'bool'],
})
export type Graphics_Element = MessageOf<typeof Graphics_Element>

const Build = message({
  uuid: [1, UUID],
  elementUUID: [2, UUID, { schemaName: 'elementUUID' }],
  start: [3, 'int32'],
  delayTime: [4, 'double', { schemaName: 'delayTime' }],
  transition: [5, Carried],
})

const ChildBuild = message({
  uuid: [1, UUID],
  start: [2, 'int32'],
  delayTime: [3, 'double', { schemaName: 'delayTime' }],
  index: [4, 'uint32'],
})

const TextScroller = message({
  shouldScroll: [1, 'bool'],
  scrollRate: [2, 'double'],
  shouldRepeat: [3, 'bool'],
  repeatDistance: [4, 'double'],
  scrollingDirection: [5, 'int32'],
  startsOffScreen: [6, 'bool'],
  fadeLeft: [7, 'double'],
  fadeRight: [8, 'double'],
})

export const Slide_Element = message({
  element: [1, Graphics_Element],
  buildIn: [2, Build],
  buildOut: [3, Build],
  info: [4, 'uint32'],
  revealType: [5, 'int32'],
  dataLinks: [6, Slide_Element_DataLink, repeated],
  childBuilds: [7, ChildBuild, { repeated: true, schemaName: 'childBuilds' }],
  revealFromIndex: [8, 'uint32'],
  textScroller: [9, TextScroller],
})
export type Slide_Element = MessageOf<typeof Slide_Element>

export const Slide = message({
  elements: [1, Slide_Element, repeated],
  elementBuildOrder: [2, UUID, repeated],
  guidelines: [3, Carried, repeated],
  drawsBackgroundColor: [4, 'bool'],
  backgroundColor: [5, Color],
  size: [6, Size],
  uuid: [7, UUID],
})
export type Slide = MessageOf<typeof Slide>

const Notes = message({ rtfData: [1, 'bytes'], attributes: [2, Graphics_Text_Attributes] })

export const PresentationSlide = message({
  baseSlide: [1, Slide],
  notes: [2, Notes],
  templateGuidelines: [3, Carried, repeated],
  chordChart: [4, URL],
  transition: [5, Carried],
})
export type PresentationSlide = MessageOf<typeof PresentationSlide>
