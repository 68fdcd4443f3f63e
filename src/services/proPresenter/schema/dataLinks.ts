import { Carried, message } from './codec.ts'
import { repeated } from './fields.ts'
import { Color, Url, Uuid } from './shared.ts'

const TextType = message({ text: [1, 'string'] })

const RssType = message({ url: [1, Url], content: [2, 'int32'] })

const FileType = message({ url: [1, Url] })

const FileFeed = message({ url: [1, Url] })

const Ticker = message({
  textType: [1, TextType],
  rssType: [2, RssType],
  fileType: [3, FileType],
  playRate: [4, 'double'],
  shouldLoop: [5, 'bool'],
  loopDelay: [6, 'double'],
  textDelimiter: [7, 'string'],
})

const RssFeed = message({ url: [1, Url], content: [2, 'int32'], textDelimiter: [3, 'string'] })

const AlternateText = message({
  otherElementUuid: [1, Uuid],
  otherElementName: [2, 'string'],
  textTransformOptions: [3, 'uint32'],
  textTransform: [4, 'int32'],
})

/** It has no fields: being there is all that it says. */
const CcliText = message({})

const ColorTrigger = message({ time: [1, 'double'], color: [2, Color] })

const TimerFormat = message({
  hour: [1, 'int32'],
  minute: [2, 'int32'],
  second: [3, 'int32'],
  millisecond: [4, 'int32'],
  isWallClockTime: [5, 'bool'],
  is24HourTime: [6, 'bool', { schemaName: 'is_24_hour_time' }],
  showMillisecondsUnderMinuteOnly: [7, 'bool'],
})

const TimerText = message({
  timerUuid: [1, Uuid],
  timerName: [2, 'string'],
  timerFormat: [3, TimerFormat],
  timerFormatString: [4, 'string'],
  colorTriggers: [5, ColorTrigger, repeated],
})

const SlideText = message({
  sourceSlide: [1, 'int32'],
  sourceOption: [2, 'int32'],
  preserveNotesFormat: [3, 'bool'],
  nameToMatch: [4, 'string'],
  elementTextTransform: [5, 'int32'],
})

const SlideImage = message({ sourceSlide: [1, 'int32'] })

const StageMessage = message({ shouldFlash: [1, 'bool'], flashColor: [2, Color] })

const VideoCountdown = message({
  timerFormat: [1, TimerFormat],
  timerFormatString: [2, 'string'],
  colorTriggers: [3, ColorTrigger, repeated],
  ignoreLoopingVideos: [4, 'bool'],
  videoCountdownSource: [5, 'int32'],
})

export const Slide_Element_DataLink = message({
  ticker: [1, Ticker],
  alternateText: [2, AlternateText],
  timerText: [3, TimerText],
  clockText: [4, Carried],
  chordChart: [5, Carried],
  outputScreen: [6, Carried],
  pcoLive: [7, Carried],
  alternateFill: [8, Carried],
  visibilityLink: [9, Carried],
  slideText: [10, SlideText],
  stageMessage: [11, StageMessage],
  videoCountdown: [12, VideoCountdown],
  slideImage: [13, SlideImage],
  ccliText: [14, CcliText],
  groupName: [15, Carried],
  groupColor: [16, Carried],
  presentationNotes: [17, Carried],
  playlistItem: [18, Carried],
  autoAdvanceTimeRemaining: [19, Carried],
  captureStatusText: [20, Carried],
  captureStatusColor: [21, Carried],
  slideCount: [22, Carried],
  audioCountdown: [23, Carried],
  presentation: [24, Carried],
  slideLabelText: [25, Carried, { schemaName: 'slide_Label_Text' }],
  slideLabelColor: [26, Carried, { schemaName: 'slide_Label_Color' }],
  rssFeed: [27, RssFeed],
  fileFeed: [28, FileFeed],
  chordProChart: [29, Carried],
  playbackMarkerText: [30, Carried],
  playbackMarkerColor: [32, Carried],
  timecodeText: [33, Carried],
  timecodeStatus: [34, Carried],
})

export const VisibilityCondition = message({
  elementVisibility: [1, Carried],
  timerVisibility: [2, Carried],
  videoCountdownVisibility: [3, Carried],
  captureSessionVisibility: [4, Carried],
  videoInputVisibility: [5, Carried],
  audioCountdownVisibility: [6, Carried],
})
