import type { OutputDestination } from '../../hooks/editorStore/consoleRecords.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { destinationKindLabel } from '../../presenting/console/forAudience/index.ts'
import { counted } from '../../services/app/amountTexts.ts'
import type { RuntimeVideoStatus } from '../../services/orvane/delivery/clips.ts'
import { streamPlatformName } from '../../services/orvane/streamPlatforms.ts'
import { isSessionLive } from '../session/access.ts'

export interface DestinationPrivacy {
  id: string
  label: string
  isPublic: boolean
  platform: string
  detail: string
}

/** Who gets to see what a destination sends. */
export function describeDestinationPrivacy(
  { id, label, kind, opts }: OutputDestination,
  sessionName?: string,
): DestinationPrivacy {
  const row = { id, label, isPublic: true }
  if (kind === 'broadcast')
    return {
      ...row,
      platform: 'Orvane audience',
      detail: `Anyone with the join code${sessionName ? ` · ${sessionName}` : ''}`,
    }
  if (kind !== 'rtmp')
    return {
      ...row,
      isPublic: false,
      platform: destinationKindLabel(kind) || 'Output',
      detail: 'Stays in the building',
    }
  const platform = streamPlatformName(String(opts['url']))
  return {
    ...row,
    platform: platform ?? 'RTMP stream',
    detail: `Public stream · privacy and title are set in ${platform ?? 'the platform'}`,
  }
}

const listed = (names: readonly string[]) => new Intl.ListFormat('en').format(names)

function clipStatusSuffix({ tooLarge, notSent, uploading, percent }: RuntimeVideoStatus): string {
  const failed = [...tooLarge, ...notSent]
  if (failed.length)
    return ` · ${failed.length === 1 ? failed[0] : counted(failed.length, 'clip')} ${notSent.length ? 'not sent' : 'too large to send (over 512 MB)'}`
  return uploading ? ` · uploading ${uploading} · ${percent}%` : ''
}
function clipStatusExplanation({ tooLarge, notSent, uploading }: RuntimeVideoStatus): string {
  const failed = [...tooLarge, ...notSent]
  if (failed.length)
    return `${listed(failed)} can’t be sent to a screen, so that slide shows its still frame instead. A clip has to be under 512 MB and an MP4, MOV or WebM — shorten or re-export it, or use a clip from your library, which plays straight from the web with nothing to upload.`
  return uploading
    ? 'The still frame is already on the screen; the clip replaces it the moment it finishes uploading. Nothing is waiting on this — go live and advance as usual.'
    : ''
}

const fontSuffix = (substituted: readonly string[]) =>
  substituted.length ? ` · ${counted(substituted.length, 'font')} replaced` : ''
const fontsNotSentExplanation = (substituted: readonly string[]) =>
  substituted.length
    ? `${listed(substituted)} can’t be sent to a screen: a font installed on this computer stays on it, and one the pack doesn’t ship has nowhere to come from. The screen draws its own closest match instead. Design with a font this pack ships, or one from Google Fonts, and it travels.`
    : ''

export interface AudienceDestinationLine {
  line: string
  /** Empty when there is nothing to explain. */
  explanation: string
}
/** What phones or a paired screen are showing, and what could not go to them. */
export function describeAudienceDestination(
  { id, kind }: OutputDestination,
  state: EditorState,
): AudienceDestinationLine {
  if (!isSessionLive(state)) return { line: 'No session', explanation: '' }
  const { ovcLiveSlide, ovcActivePresentationFile, ovScreenSets, activeThemeId } = state
  const [file, screenTheme] = [ovcLiveSlide?.file ?? ovcActivePresentationFile, ovScreenSets[id]]
  const theme = state.getThemeById(screenTheme?.themeId ?? file?.themeId ?? activeThemeId)?.name ?? 'the built-in theme'
  if (kind === 'broadcast') return { line: `Phones · Orvane template of ${theme}`, explanation: '' }
  if (screenTheme && !screenTheme.ok)
    return { line: `Apple TV · ${theme} · not sent`, explanation: screenTheme.error ?? '' }
  const hdAuthored = file?.formats.some((formatId) => ['hd', 'widescreen'].includes(formatId))
  const main = screenTheme
    ? `Apple TV · ${screenTheme.formatId.toUpperCase()} in ${theme}`
    : hdAuthored
      ? `Apple TV · HD design of ${theme}`
      : `Apple TV · HD poured from ${theme}`
  const [fonts, video] = [screenTheme?.substitutedFonts ?? state.ovRuntimeFonts.substituted, state.ovRuntimeVideo]
  const explanations = [fontsNotSentExplanation(fonts), video && clipStatusExplanation(video)]
  return {
    line: main + fontSuffix(fonts) + (video ? clipStatusSuffix(video) : ''),
    explanation: explanations.filter(Boolean).join(' '),
  }
}
