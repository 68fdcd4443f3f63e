import { Carried, message } from './codec.ts'
import { ActionType, BlendMode, EndBehavior, LayerType } from './enumerations.ts'
import { repeated, type MessageOf } from './fields.ts'
import { Effect, MediaElement } from './media.ts'
import { Color, Uuid } from './shared.ts'
import { SlidePresentation } from './slides.ts'

const CollectionElement = message({})

const Action_Label = message({ text: [2, 'string'], color: [3, Color] })

const Action_Slide = message({ presentation: [2, SlidePresentation], prop: [3, Carried] })

const Action_PlaylistItem = message({
  playlistUuid: [1, Uuid],
  playlistName: [2, 'string'],
  itemUuid: [3, Uuid],
  itemName: [4, 'string'],
  selectPlaylist: [5, 'bool'],
  alwaysRetrigger: [6, 'bool'],
})

const Action_BlendMode = message({ blendMode: [1, BlendMode], blend: [2, Carried] })

const Action_Transition = message({ transitionName: [1, 'string'], transition: [2, Carried] })

const Action_DoubleItem = message({ value: [1, 'double'] })

const Action_Effects = message({ effects: [1, Effect, repeated] })

/** It has no fields: being there is all that it says. */
const MediaActionImage = message({})

const MediaActionVideo = message({
  playbackBehavior: [1, 'int32'],
  endBehavior: [2, EndBehavior],
  loopTime: [3, 'double'],
  timesToLoop: [4, 'uint32'],
  softLoop: [5, 'bool'],
  softLoopDuration: [6, 'double'],
})

const Action_Media = message({
  transitionDuration: [1, 'double'],
  selectedEffectPresetUuid: [2, Uuid],
  transition: [3, Carried],
  effects: [4, Effect, repeated],
  element: [5, MediaElement],
  image: [6, MediaActionImage],
  video: [7, MediaActionVideo],
  audio: [8, Carried],
  liveVideo: [9, Carried],
  layerType: [10, LayerType],
  alwaysRetrigger: [11, 'bool'],
  markers: [12, Carried, repeated],
})

const Action_Communication = message({
  deviceIdentification: [1, CollectionElement],
  format: [2, 'string'],
  description: [3, 'string'],
  commands: [4, Carried, repeated],
  midiCommand: [5, Carried],
  globalCacheCommand: [6, Carried],
  gvg100Command: [7, Carried],
  sonyBVSCommand: [8, Carried, { schemaName: 'sony_BVS_command' }],
})

export const Action = message({
  uuid: [1, Uuid],
  name: [2, 'string'],
  label: [3, Action_Label],
  delayTime: [4, 'double'],
  oldType: [5, Carried],
  isEnabled: [6, 'bool', { schemaName: 'isEnabled' }],
  layerIdentification: [7, Carried],
  duration: [8, 'double'],
  type: [9, ActionType],
  collectionElement: [16, CollectionElement],
  playlistItem: [17, Action_PlaylistItem],
  blendMode: [18, Action_BlendMode],
  transition: [19, Action_Transition],
  media: [20, Action_Media],
  doubleItem: [21, Action_DoubleItem],
  effects: [22, Action_Effects],
  slide: [23, Action_Slide],
  background: [24, Carried],
  timer: [25, Carried],
  clear: [26, Carried],
  stage: [27, Carried],
  prop: [28, Carried],
  mask: [29, Carried],
  message: [30, Carried],
  socialMedia: [31, Carried],
  communication: [32, Action_Communication],
  multiScreen: [33, Carried],
  presentationDocument: [34, Carried],
  externalPresentation: [36, Carried],
  audienceLook: [37, Carried],
  audioInput: [38, Carried],
  slideDestination: [39, Carried],
  macro: [40, Carried],
  clearGroup: [41, Carried],
  transportControl: [42, Carried],
})
export type Action = MessageOf<typeof Action>
