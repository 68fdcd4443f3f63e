import { enumeration } from './fields.ts'

export const UrlRoot = enumeration('ROOT_', {
  UNKNOWN: 0,
  BOOT_VOLUME: 1,
  USER_HOME: 2,
  USER_DOCUMENTS: 3,
  USER_DOWNLOADS: 4,
  USER_MUSIC: 5,
  USER_PICTURES: 6,
  USER_VIDEOS: 7,
  USER_DESKTOP: 11,
  USER_APP_SUPPORT: 8,
  SHARED: 9,
  SHOW: 10,
  CURRENT_RESOURCE: 12,
})
export const MusicKey = enumeration(
  'MUSIC_KEY_',
  (['A', 'B', 'C', 'D', 'E', 'F', 'G'] as const).flatMap((note) => [`${note}_FLAT`, note, `${note}_SHARP`] as const),
)
export const MusicScale = enumeration('MUSIC_SCALE_', ['MAJOR', 'MINOR'])
export const Presentation_ContentDestination = enumeration('CONTENT_DESTINATION_', ['GLOBAL', 'ANNOUNCEMENTS'])
export const MultiTracksLicensing_Subscription = enumeration('SUBSCRIPTION_', ['CHART_PRO', 'SLIDE_PRO'])
export const CompletionTargetType = enumeration('COMPLETION_TARGET_TYPE_', ['NONE', 'NEXT', 'RANDOM', 'CUE', 'FIRST'])
export const CompletionActionType = enumeration('COMPLETION_ACTION_TYPE_', [
  'FIRST',
  'LAST',
  'AFTER_ACTION',
  'AFTER_TIME',
])

export const ActionType = enumeration('ACTION_TYPE_', {
  UNKNOWN: 0,
  STAGE_LAYOUT: 1,
  MEDIA: 2,
  TIMER: 3,
  COMMUNICATION: 4,
  CLEAR: 5,
  PROP: 6,
  MASK: 7,
  MESSAGE: 8,
  SOCIAL_MEDIA: 9,
  MULTISCREEN: 10,
  PRESENTATION_SLIDE: 11,
  FOREGROUND_MEDIA: 12,
  BACKGROUND_MEDIA: 13,
  PRESENTATION_DOCUMENT: 14,
  PROP_SLIDE: 15,
  EXTERNAL_PRESENTATION: 17,
  AUDIENCE_LOOK: 18,
  AUDIO_INPUT: 19,
  AUDIO_BIN_PLAYLIST: 20,
  MEDIA_BIN_PLAYLIST: 21,
  SLIDE_DESTINATION: 22,
  MACRO: 23,
  CLEAR_GROUP: 24,
})
export const LayerType = enumeration('LAYER_TYPE_', ['BACKGROUND', 'FOREGROUND'])
export const BlendMode = enumeration('BLEND_MODE_', [
  'NORMAL',
  'DISSOLVE',
  'DARKEN',
  'MULTIPLY',
  'COLOR_BURN',
  'LINEAR_BURN',
  'DARKER_COLOR',
  'LIGHTEN',
  'SCREEN',
  'COLOR_DODGE',
  'LINEAR_DODGE',
  'LIGHTER_COLOR',
  'OVERLAY',
  'SOFT_LIGHT',
  'HARD_LIGHT',
  'VIVID_LIGHT',
  'LINEAR_LIGHT',
  'PIN_LIGHT',
  'HARD_MIX',
  'DIFFERENCE',
  'EXCLUSION',
  'SUBTRACT',
  'DIVIDE',
  'HUE',
  'SATURATION',
  'COLOR',
  'LUMINOSITY',
])

export const ShapeType = enumeration('TYPE_', [
  'UNKNOWN',
  'RECTANGLE',
  'ELLIPSE',
  'ISOSCELES_TRIANGLE',
  'RIGHT_TRIANGLE',
  'RHOMBUS',
  'STAR',
  'POLYGON',
  'CUSTOM',
  'RIGHT_ARROW',
  'DOUBLE_ARROW',
  'ROUNDED_RECTANGLE',
])
export const GradientType = enumeration('TYPE_', ['LINEAR', 'RADIAL'])
export const FlipMode = enumeration('FLIP_MODE_', ['NONE', 'VERTICAL', 'HORIZONTAL', 'BOTH'])

export const VerticalAlignment = enumeration('VERTICAL_ALIGNMENT_', ['TOP', 'MIDDLE', 'BOTTOM'])
export const ParagraphAlignment = enumeration('ALIGNMENT_', ['LEFT', 'RIGHT', 'CENTER', 'JUSTIFIED', 'NATURAL'])
export const Capitalization = enumeration('CAPITALIZATION_', [
  'NONE',
  'ALL_CAPS',
  'SMALL_CAPS',
  'TITLE_CASE',
  'START_CASE',
])
export const LineStyle = enumeration('STYLE_', ['NONE', 'SINGLE'])
export const LineMaskStyle = enumeration('LINE_MASK_STYLE_', ['FULL_WIDTH', 'LINE_WIDTH', 'MAX_LINE_WIDTH'])
export const TextScaleBehavior = enumeration('SCALE_BEHAVIOR_', [
  'NONE',
  'ADJUST_CONTAINER_HEIGHT',
  'SCALE_FONT_DOWN',
  'SCALE_FONT_UP',
  'SCALE_FONT_UP_DOWN',
])
export const TextListNumberType = enumeration('NUMBER_TYPE_', [
  'BOX',
  'CHECK',
  'CIRCLE',
  'DIAMOND',
  'DISC',
  'HYPHEN',
  'SQUARE',
  'DECIMAL',
  'LOWERCASE_ALPHA',
  'UPPERCASE_ALPHA',
  'LOWERCASE_ROMAN',
  'UPPERCASE_ROMAN',
])

export const MediaScaleBehavior = enumeration('SCALE_BEHAVIOR_', ['FIT', 'FILL', 'STRETCH', 'CUSTOM'])
export const ScaleAlignment = enumeration('SCALE_ALIGNMENT_', [
  'MIDDLE_CENTER',
  'TOP_LEFT',
  'TOP_CENTER',
  'TOP_RIGHT',
  'MIDDLE_RIGHT',
  'BOTTOM_RIGHT',
  'BOTTOM_CENTER',
  'BOTTOM_LEFT',
  'MIDDLE_LEFT',
])
export const NativeRotationType = enumeration('NATIVE_ROTATION_TYPE_', {
  ROTATE_STANDARD: 0,
  ROTATE_90: 90,
  ROTATE_180: 180,
  ROTATE_270: 270,
})
export const FieldType = enumeration('FIELD_TYPE_', [
  'UNKNOWN',
  'PROGRESSIVE',
  'INTERLACED_UPPER_FIRST',
  'INTERLACED_LOWER_FIRST',
])
export const EndBehavior = enumeration('END_BEHAVIOR_', [
  'STOP',
  'STOP_ON_BLACK',
  'STOP_ON_CLEAR',
  'FADE_TO_BLACK',
  'FADE_TO_CLEAR',
])

export const EffectDirection = enumeration('EFFECT_DIRECTION_', {
  NONE: 0,
  TOP_LEFT: 1,
  TOP: 2,
  TOP_RIGHT: 4,
  LEFT: 8,
  CENTER: 16,
  RIGHT: 32,
  BOTTOM_LEFT: 64,
  BOTTOM: 128,
  BOTTOM_RIGHT: 256,
})
export const LiveVideoDeviceType = enumeration('TYPE_', [
  'GENERIC',
  'DIRECTSHOW',
  'BLACKMAGIC',
  'AJA',
  'AV',
  'SYPHON',
  'NDI',
  'BLUEFISH',
])
const timerStates = ['HAS_TIME_REMAINING', 'HAS_EXPIRED', 'IS_RUNNING', 'NOT_RUNNING'] as const
const countdownStates = [...timerStates, 'LOOPING', 'NOT_LOOPING'] as const
export const TimerVisibilityCriterion = enumeration('TIMER_VISIBILITY_CRITERION_', timerStates)
export const VideoCountdownVisibilityCriterion = enumeration('VIDEO_COUNTDOWN_VISIBILITY_CRITERION_', countdownStates)
export const AudioCountdownVisibilityCriterion = enumeration('AUDIO_COUNTDOWN_VISIBILITY_CRITERION_', countdownStates)
export const PlaylistItemSourceType = enumeration('PLAYLIST_ITEM_SOURCE_TYPE_', [
  'CURRENT',
  'NEXT',
  'CURRENT_HEADER',
  'NEXT_HEADER',
  'PARENT_PLAYLIST',
])
export const PlaybackMarkerIdentifier = enumeration('PLAYBACK_MARKER_IDENTIFIER_', [
  'FIRST',
  'PREVIOUS',
  'NEXT',
  'LAST',
  'NAME',
])
export const ClearTargetLayer = enumeration('CLEAR_TARGET_LAYER_', [
  'ALL',
  'AUDIO',
  'BACKGROUND',
  'LIVE_VIDEO',
  'PROP',
  'SLIDE',
  'LOGO',
  'MESSAGES',
  'AUDIO_EFFECTS',
])

const keys = (prefix: string, names: string) => names.split(/\s+/).map((name) => `${prefix}${name}`)
const digits = '0 1 2 3 4 5 6 7 8 9'
export const KeyCode = enumeration('KEY_CODE_', [
  'UNKNOWN',
  ...keys('ANSI_', `A B C D E F G H I J K L M N O P Q R S T U V W X Y Z ${digits}`),
  ...keys('ANSI_', 'EQUAL MINUS RIGHT_BRACKET LEFT_BRACKET QUOTE SEMICOLON BACKSLASH COMMA SLASH PERIOD GRAVE'),
  ...keys('ANSI_KEYPAD_', `DECIMAL PLUS CLEAR DIVIDE ENTER MINUS EQUALS ${digits}`),
  ...Array.from({ length: 20 }, (_none, at) => `F${at + 1}`),
  ...keys('', 'FUNCTION RETURN TAB SPACE DELETE ESCAPE COMMAND SHIFT CAPS_LOCK OPTION CONTROL'),
  ...keys('RIGHT_', 'SHIFT OPTION CONTROL'),
  ...keys('', 'VOLUME_UP VOLUME_DOWN MUTE HELP HOME PAGE_UP FORWARD_DELETE END PAGE_DOWN'),
  ...keys('', 'LEFT_ARROW RIGHT_ARROW DOWN_ARROW UP_ARROW ISO_SELECTION'),
  ...keys('JIS_', 'YEN UNDERSCORE KEYPAD_COMMA EISU KANA'),
])
