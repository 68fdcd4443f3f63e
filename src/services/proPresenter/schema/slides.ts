import { Carried, message } from './codec.ts'
import { Slide_Element_DataLink } from './dataLinks.ts'
import { FlipMode, ShapeType } from './enumerations.ts'
import { repeated, type MessageOf } from './fields.ts'
import { MediaElement } from './media.ts'
import { BackgroundEffect, Bounds, Color, Gradient, Guideline, Point, Shadow, Size, Url, Uuid } from './shared.ts'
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

export const ElementFill = message({
  color: [1, Color],
  gradient: [2, Gradient],
  media: [3, MediaElement],
  enable: [4, 'bool'],
  backgroundEffect: [8, BackgroundEffect],
})
export type ElementFill = MessageOf<typeof ElementFill>

const ElementStroke = message({ style: [1, 'int32'], width: [2, 'double'], color: [3, Color], enable: [5, 'bool'] })

export const Graphics_Element = message({
  uuid: [1, Uuid],
  name: [2, 'string'],
  bounds: [3, Bounds],
  rotation: [4, 'double'],
  opacity: [5, 'double'],
  locked: [6, 'bool'],
  aspectRatioLocked: [7, 'bool'],
  path: [8, Path],
  fill: [9, ElementFill],
  stroke: [10, ElementStroke],
  shadow: [11, Shadow],
  feather: [12, Carried],
  text: [13, Graphics_Text],
  textLineMask: [14, TextLineMask],
  flipMode: [15, FlipMode, { schemaName: 'flipMode' }],
  hidden: [16, 'bool'],
})
export type Graphics_Element = MessageOf<typeof Graphics_Element>

const Build = message({
  uuid: [1, Uuid],
  elementUUID: [2, Uuid, { schemaName: 'elementUUID' }],
  start: [3, 'int32'],
  delayTime: [4, 'double', { schemaName: 'delayTime' }],
  transition: [5, Carried],
})

const ChildBuild = message({
  uuid: [1, Uuid],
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

export const SlideElement = message({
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
export type SlideElement = MessageOf<typeof SlideElement>

export const BaseSlide = message({
  elements: [1, SlideElement, repeated],
  elementBuildOrder: [2, Uuid, repeated],
  guidelines: [3, Guideline, repeated],
  drawsBackgroundColor: [4, 'bool'],
  backgroundColor: [5, Color],
  size: [6, Size],
  uuid: [7, Uuid],
})
export type BaseSlide = MessageOf<typeof BaseSlide>

const Notes = message({ rtfData: [1, 'bytes'], attributes: [2, Graphics_Text_Attributes] })

export const SlidePresentation = message({
  baseSlide: [1, BaseSlide],
  notes: [2, Notes],
  templateGuidelines: [3, Guideline, repeated],
  chordChart: [4, Url],
  transition: [5, Carried],
})
export type SlidePresentation = MessageOf<typeof SlidePresentation>
