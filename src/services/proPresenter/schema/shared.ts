import { Carried, message } from './codec.ts'
import { GradientType, UrlRoot } from './enumerations.ts'
import { optional, repeated, type MessageOf } from './fields.ts'

export const Uuid = message({ string: [1, 'string'] })
export type Uuid = MessageOf<typeof Uuid>

export const Color = message({ red: [1, 'float'], green: [2, 'float'], blue: [3, 'float'], alpha: [4, 'float'] })
export type Color = MessageOf<typeof Color>

const URL_Local = message({ root: [1, UrlRoot], path: [2, 'string'] })

export const Url = message({
  absoluteString: [1, 'string', optional],
  relativePath: [2, 'string', optional],
  platform: [3, 'int32'],
  local: [4, URL_Local],
  external: [5, Carried],
})
export type Url = MessageOf<typeof Url>

// Several messages hold these, and nothing here looks into them.
export const BackgroundEffect = message({})
export const Guideline = message({})

export const Point = message({ x: [1, 'double'], y: [2, 'double'] })

export const Size = message({ width: [1, 'double'], height: [2, 'double'] })

export const Bounds = message({ origin: [1, Point], size: [2, Size] })

export const Margins = message({ left: [1, 'double'], right: [2, 'double'], top: [3, 'double'], bottom: [4, 'double'] })

export const Range = message({ start: [1, 'int32'], end: [2, 'int32'] })

export const Timestamp = message({ seconds: [1, 'int64'], nanos: [2, 'int32'] })

const ColorStop = message({ color: [1, Color], position: [2, 'double'], blendPoint: [3, 'double'] })

export const Gradient = message({
  type: [1, GradientType],
  angle: [2, 'double'],
  length: [3, 'double'],
  stops: [4, ColorStop, repeated],
})
export type Gradient = MessageOf<typeof Gradient>

export const Shadow = message({
  style: [1, 'int32'],
  angle: [2, 'double'],
  offset: [3, 'double'],
  radius: [4, 'double'],
  color: [5, Color],
  opacity: [6, 'double'],
  enable: [7, 'bool'],
})
export type Shadow = MessageOf<typeof Shadow>
