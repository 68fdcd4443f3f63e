import { Action } from './actions.ts'
import { Carried, message } from './codec.ts'
import {
  CompletionActionType,
  CompletionTargetType,
  MultiTracksLicensing_Subscription,
  MusicKey,
  MusicScale,
  Presentation_ContentDestination,
} from './enumerations.ts'
import { optional, repeated, type MessageOf } from './fields.ts'
import { Color, Gradient, Range, Timestamp, Url, Uuid } from './shared.ts'

const HotKey = message({})

const TriggerTime = message({ time: [1, 'double'] })

const PendingImport = message({ key: [1, 'string'], value: [2, Carried] })

export const Cue = message({
  uuid: [1, Uuid],
  name: [2, 'string'],
  completionTargetType: [3, CompletionTargetType],
  completionTargetUuid: [4, Uuid],
  completionActionType: [5, CompletionActionType],
  completionActionUuid: [6, Uuid],
  triggerTime: [7, TriggerTime],
  hotKey: [8, HotKey],
  actions: [10, Action, repeated],
  pendingImports: [11, PendingImport, repeated],
  isEnabled: [12, 'bool', { schemaName: 'isEnabled' }],
  completionTime: [13, 'double'],
})
export type Cue = MessageOf<typeof Cue>

export const Group = message({
  uuid: [1, Uuid],
  name: [2, 'string'],
  color: [3, Color],
  hotKey: [4, HotKey, { schemaName: 'hotKey' }],
  applicationGroupIdentifier: [5, Uuid],
  applicationGroupName: [6, 'string'],
})
export type Group = MessageOf<typeof Group>

export const CueGroup = message({ group: [1, Group], cueIdentifiers: [2, Uuid, repeated] })
export type CueGroup = MessageOf<typeof CueGroup>

const Presentation_Arrangement = message({
  uuid: [1, Uuid],
  name: [2, 'string'],
  groupIdentifiers: [3, Uuid, repeated],
})
export type Arrangement = MessageOf<typeof Presentation_Arrangement>

const Background = message({ color: [1, Color], gradient: [2, Gradient], isEnabled: [3, 'bool'] })

export const Ccli = message({
  author: [1, 'string'],
  artistCredits: [2, 'string'],
  songTitle: [3, 'string'],
  publisher: [4, 'string'],
  copyrightYear: [5, 'uint32'],
  songNumber: [6, 'uint32'],
  display: [7, 'bool'],
  album: [8, 'string'],
  artwork: [9, 'bytes'],
})
export type Ccli = MessageOf<typeof Ccli>

const BibleReference = message({
  bookIndex: [1, 'uint32'],
  bookName: [2, 'string'],
  chapterRange: [3, Range],
  verseRange: [4, Range],
  translationName: [5, 'string'],
  translationDisplayAbbreviation: [6, 'string'],
  translationInternalAbbreviation: [7, 'string'],
  bookKey: [8, 'string'],
})

const SocialMedia = message({ term: [1, 'string'], time: [2, Timestamp] })

const TimelineCue = message({ triggerTime: [1, 'double'], cueId: [2, Uuid], action: [4, Action], name: [3, 'string'] })

const Timeline = message({
  cues: [1, TimelineCue, repeated],
  duration: [5, 'double'],
  loop: [6, 'bool'],
  audioAction: [8, Action],
  timecodeEnable: [9, 'bool'],
  timecodeOffset: [10, 'double'],
  cuesV2: [11, TimelineCue, repeated],
})

const MultiTracksLicensing = message({
  songIdentifier: [1, 'int64'],
  customerIdentifier: [2, 'string'],
  expirationDate: [3, Timestamp],
  licenseExpiration: [4, Timestamp],
  subscription: [5, MultiTracksLicensing_Subscription],
})

export const MusicKeyScale = message({ musicKey: [1, MusicKey], musicScale: [2, MusicScale] })
export type MusicKeyScale = MessageOf<typeof MusicKeyScale>

const Music = message({
  originalMusicKey: [1, 'string'],
  userMusicKey: [2, 'string'],
  original: [3, MusicKeyScale],
  user: [4, MusicKeyScale],
})

export const Presentation = message({
  applicationInfo: [1, Carried],
  uuid: [2, Uuid],
  name: [3, 'string'],
  lastDateUsed: [4, Timestamp],
  lastModifiedDate: [5, Timestamp],
  category: [6, 'string'],
  notes: [7, 'string'],
  background: [8, Background],
  chordChart: [9, Url],
  selectedArrangement: [10, Uuid],
  arrangements: [11, Presentation_Arrangement, repeated],
  cueGroups: [12, CueGroup, repeated],
  cues: [13, Cue, repeated],
  ccli: [14, Ccli],
  bibleReference: [15, BibleReference],
  socialMedia: [16, SocialMedia],
  timeline: [17, Timeline],
  transition: [18, Carried],
  contentDestination: [19, Presentation_ContentDestination],
  slideShowDuration: [20, 'double', optional],
  multiTracksLicensing: [21, MultiTracksLicensing],
  musicKey: [22, 'string'],
  music: [23, Music],
})
export type Presentation = MessageOf<typeof Presentation>

/** For searching a library: reads no slides. */
export const PresentationIdentity = message({ uuid: [2, Uuid] })
