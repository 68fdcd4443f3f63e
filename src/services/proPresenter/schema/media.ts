import { Carried, message } from './codec.ts'
import { EndBehavior, FieldType, MediaScaleBehavior, NativeRotationType, ScaleAlignment } from './enumerations.ts'
import { repeated, type MessageOf } from './fields.ts'
import { Bounds, Margins, Size, Url, Uuid } from './shared.ts'

const EffectVariable = message({
  name: [1, 'string'],
  description: [2, 'string'],
  int: [3, Carried],
  float: [4, Carried],
  color: [5, Carried],
  direction: [6, Carried],
  double: [7, Carried],
})

export const Effect = message({
  uuid: [1, Uuid],
  enabled: [2, 'bool'],
  name: [3, 'string'],
  renderId: [4, 'string'],
  behaviorDescription: [5, 'string'],
  category: [6, 'string'],
  variables: [7, EffectVariable, repeated],
})

const Drawing = message({
  scaleBehavior: [1, MediaScaleBehavior],
  scaleAlignment: [2, ScaleAlignment],
  flippedHorizontally: [3, 'bool'],
  flippedVertically: [4, 'bool'],
  naturalSize: [5, Size],
  customImageRotation: [6, 'double'],
  customImageBounds: [7, Bounds],
  customImageAspectLocked: [8, 'bool'],
  alphaInverted: [9, 'bool'],
  nativeRotation: [10, NativeRotationType],
  selectedEffectPresetUuid: [11, Uuid],
  effects: [12, Effect, repeated],
  cropEnable: [13, 'bool'],
  cropInsets: [14, Margins],
})

const PlaybackProperties = message({
  playRate: [1, 'double'],
  inPoint: [2, 'double'],
  outPoint: [3, 'double'],
  fadeInDuration: [7, 'double'],
  fadeOutDuration: [8, 'double'],
  shouldFadeIn: [9, 'bool'],
  shouldFadeOut: [10, 'bool'],
  endPoint: [11, 'double'],
  playbackBehavior: [12, 'int32'],
  loopTime: [13, 'double'],
  timesToLoop: [14, 'uint32'],
})

const VideoProperties = message({
  frameRate: [1, 'double'],
  fieldType: [2, FieldType],
  thumbnailPosition: [3, 'double'],
  endBehavior: [4, EndBehavior],
  softLoop: [5, 'bool'],
  softLoopDuration: [6, 'double'],
})

const MediaImage = message({ drawing: [1, Drawing] })

const MediaVideo = message({ drawing: [1, Drawing], transport: [3, PlaybackProperties], video: [4, VideoProperties] })

export const MediaElement = message({
  uuid: [1, Uuid],
  url: [2, Url],
  metadata: [3, Carried],
  audio: [4, Carried],
  image: [5, MediaImage],
  video: [6, MediaVideo],
  liveVideo: [7, Carried],
  webContent: [8, Carried],
})
export type MediaElement = MessageOf<typeof MediaElement>
