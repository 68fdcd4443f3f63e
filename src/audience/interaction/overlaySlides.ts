import { toastService } from '../../services/app/toastService.ts'
import {
  appendSlideToProjectFile,
  findProjectSlide,
  loadProjectSlides,
} from '../../services/projectFolder/project/folderReaders.ts'
import { playlistThemeContext } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { DEFAULT_CANVAS_SIZE } from '../../model/canvasFormats.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import type { HeskFile, HeskSlide } from '../../model/records.ts'
import { toStoredSlides } from '../../model/slideConversion.ts'
import {
  buildClearedDeck,
  isOverlayOn,
  listListeners,
  materializePresentationAssets,
  ovcOverlayVisibilityFromSession,
  REACTION_OVERLAY_ID,
  repaintOverlaysOnOutputs,
  repostToDestination,
  themeIdFor,
  type OverlayEntry,
} from '../../presenting/console/forAudience/index.ts'
import { openForDesign, ovcToggleOverlay } from '../../presenting/console/index.ts'
import { isSessionLive } from '../session/access.ts'
import {
  buildChatOverlayLayers,
  buildJoinQrCardLayers,
  buildQuestionOverlayLayers,
  buildReactionOverlayLayers,
} from './overlayLayers.ts'

const { getState, setState } = useEditorStore

export const JOIN_QR_OVERLAY_SYNTHETIC_ID = 'ov-join-qr-overlay'
export const QUESTION_OVERLAY_ID = 'ov-question-overlay'

function builtIn(id: string, name: string, designRole: string, build: (size: Size) => Layer[]): OverlayEntry {
  const { slide } = buildClearedDeck('hd', DEFAULT_CANVAS_SIZE, build(DEFAULT_CANVAS_SIZE))
  return { slide: { ...slide, id, name, designRole, tier: 'overlay' }, source: 'theme', projectPath: null }
}
const question = builtIn(QUESTION_OVERLAY_ID, 'Audience question', 'question', buildQuestionOverlayLayers)
const joinCard = builtIn(JOIN_QR_OVERLAY_SYNTHETIC_ID, 'Join QR', 'joinQr', buildJoinQrCardLayers)
const forTheRoom = [
  { ...joinCard, edit: () => editJoinCard() },
  builtIn('ov-chat-overlay', 'Chat', 'chat', buildChatOverlayLayers),
  builtIn(REACTION_OVERLAY_ID, 'Reactions', 'reaction', buildReactionOverlayLayers),
]
/** Who holds a phone has joined, and has the chat in hand. */
export const roomOnlyOverlayIds: ReadonlySet<string> = new Set(forTheRoom.map(({ slide }) => slide.id))

let ovcThemeOverlaySlides = [...forTheRoom, question]
/** They have nothing to show without a session. */
export const listSessionOverlays = (): OverlayEntry[] => (isSessionLive() ? ovcThemeOverlaySlides : [])

/** A theme's band also serves polls. A question of the audience has no answers to choose from, and may need their room. */
export function withoutOptions(slide: HeskSlide): HeskSlide {
  const isOption = ({ role }: Layer) => /^option\d$/.test(role ?? '')
  const variants = Object.entries(slide.variants).map(([key, variant]) => {
    const foot = Math.max(...variant.layers.filter(isOption).map(({ y, height }) => y + height))
    const layers = variant.layers
      .filter((layer) => !isOption(layer))
      .map((layer) =>
        layer.role === 'question' ? { ...layer, height: Math.max(layer.height, foot - layer.y) } : layer,
      )
    return [key, { ...variant, layers }]
  })
  return { ...slide, variants: Object.fromEntries(variants) as HeskSlide['variants'] }
}

async function materializeThemeOverlaySlides(themeId: string | null, file: HeskFile): Promise<OverlayEntry[]> {
  const projectPath = getState().getThemeById(themeId)?.projectPath ?? null
  const templates = projectPath ? await loadProjectSlides(projectPath).catch(() => []) : []
  const overlays = toStoredSlides(
    templates.filter(({ tier }) => tier === 'overlay'),
    { stripRuntime: false },
  )
  const { slides } = await materializePresentationAssets({ ...file, slides: overlays }, projectPath)
  return [...forTheRoom, question].map((entry) => {
    const template = slides.find(({ designRole }) => designRole === entry.slide.designRole)
    const { id, name } = entry.slide
    return template
      ? {
          ...entry,
          projectPath,
          slide: {
            ...withoutOptions(template),
            id,
            name,
            themeRef: { themeId: themeId!, templateSlideId: template.id },
          },
        }
      : entry
  })
}

function themeOfOverlays(): { themeId: string | null; file: HeskFile } {
  const state = getState()
  const file = state.ovcActivePresentationFile ?? buildClearedDeck('hd', DEFAULT_CANVAS_SIZE, []).file
  const target = { formatId: 'hd', format: null, themeId: null, hasScreenTheme: false }
  return { themeId: themeIdFor({ slide: question.slide, file, target, themes: playlistThemeContext(state) }), file }
}

let newestResolution = 0
/** The deck's theme may have designs of its own for them. One that is on air already takes its new look there. */
export async function ovcResolveThemeOverlaySlides(): Promise<void> {
  const own = ++newestResolution
  const { themeId, file } = themeOfOverlays()
  const resolved = await materializeThemeOverlaySlides(themeId, file)
  if (own !== newestResolution) return
  const before = ovcThemeOverlaySlides
  ovcThemeOverlaySlides = resolved
  const { ovcActiveOverlayIds: active } = getState()
  const isRedressed = ({ slide }: OverlayEntry, at: number) =>
    active.includes(slide.id) && !jsonValuesEqual(slide, before[at]!.slide)
  if (resolved.some(isRedressed)) await repaintOverlaysOnOutputs()
}

/** The theme's own design of the card. A theme without one gets the usual card to start from. */
async function joinCardTemplate(projectPath: string) {
  const find = () =>
    findProjectSlide(projectPath, ({ designRole, tier }) => tier === 'overlay' && designRole === 'joinQr')
  const found = await find()
  if (found) return found
  const { slide } = joinCard
  const variants = Object.fromEntries(
    Object.entries(slide.variants).map(([key, variant]) => [key, { ...variant, backgroundColor: 'transparent' }]),
  )
  // Behind the theme's other slides: the first one is its cover.
  await appendSlideToProjectFile(projectPath, { ...slide, variants, order: 9999 }, 'joinQr')
  return find()
}

let openingJoinCard = false
async function editJoinCard(): Promise<void> {
  const { themeId } = themeOfOverlays()
  if (!getState().getThemeById(themeId)) {
    getState().setEditorMode('design')
    toastService.info('No active theme — Join QR uses the built-in design. Pick a theme to customize it.')
    return
  }
  const project = getState().prepareThemeForDesignerEdit(themeId!)
  if (!project) return toastService.error('This theme has no editable project yet.')
  // A second click would add a second card.
  if (openingJoinCard) return
  openingJoinCard = true
  try {
    const template = await joinCardTemplate(project.projectPath).catch((error: unknown) =>
      console.error('[ov] the theme got no join card:', error),
    )
    if (template) await openForDesign(project.projectPath, template.filePath, template.slideId)
    else toastService.error('Could not add a Join QR template to this theme.')
  } finally {
    openingJoinCard = false
  }
}

export const toggleJoinCard = (): void => void ovcToggleOverlay(JOIN_QR_OVERLAY_SYNTHETIC_ID)
/** A session begins with its code on the screens. */
export const showJoinCard = (): void => (isOverlayOn(JOIN_QR_OVERLAY_SYNTHETIC_ID) ? undefined : toggleJoinCard())
export function hideSessionOverlays(): void {
  for (const { slide } of ovcThemeOverlaySlides) void ovcOverlayVisibilityFromSession(slide.id, false)
}

/** The join code over the whole of the room's screens. */
export async function ovSetShowQrOnPopout(isOn: boolean): Promise<void> {
  if (isOn === getState().ovShowQrOnPopout) return
  setState({ ovShowQrOnPopout: isOn })
  await Promise.all(listListeners().map(({ id }) => repostToDestination(id)))
}
