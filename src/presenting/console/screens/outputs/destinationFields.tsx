import Box from '@mui/material/Box'
import Switch from '@mui/material/Switch'
import type { ConsoleFormat, ContentFlags, OutputDestination } from '../../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { getCanvasFormat, sameFormat } from '../../../../model/canvasFormats.ts'
import { formatIdOfVariantKey } from '../../../../model/formatLists.ts'
import { describeFormatFallback } from '../../air/renderStates.ts'
import { formatThemeKey, ownThemeOf, pinnedFormatOf } from '../../outputs/destinationFormat.ts'
import { ovcArmDestination, ovcDisarmDestination } from '../../outputs/destinations.ts'
import { buildRenderFormatOptionGroups } from '../../outputs/outputWords.ts'
import { resolveRenderTarget, sourceOf, type RenderTarget } from '../../outputs/renderGroups.ts'
import {
  ovcSetDestinationContent,
  ovcSetDestinationFormat,
  ovcSetDestinationScreenTheme,
  ovcSetDestinationStageTheme,
} from '../../outputs/routing.ts'
import { ChoiceChip, type Entry } from '../controls.tsx'
import { ContentSwitches } from './ContentSwitches.tsx'
import { themeEntries, useThemeName } from './screenChoices.ts'

interface Props {
  destination: OutputDestination
}

/** What it shows of the loaded presentation, by its own settings and its renderer's. */
function useRenderTarget(destination: OutputDestination): RenderTarget {
  const sources = useEditorStore((state) => state.ovcWorkspace?.renderSources)
  const activeFormatId = useEditorStore((state) => state.ovcActiveFormatId)
  const fileFormats = useEditorStore((state) => state.ovcActivePresentationFile?.availableFormats)
  const workspaceActiveThemeId = useEditorStore((state) => state.activeThemeId)
  return resolveRenderTarget(destination, sourceOf(destination, sources ?? []), {
    activeFormatId,
    fileFormats,
    workspaceActiveThemeId,
  })
}

export function DestinationSwitch({ destination: { id, label, status, comingSoon } }: Props) {
  const isOn = status === 'armed' || status === 'arming'
  return (
    <Switch
      className="nodrag"
      checked={isOn}
      disabled={comingSoon ?? false}
      onChange={() => void (isOn ? ovcDisarmDestination(id) : ovcArmDestination(id))}
      slotProps={{ input: { 'aria-label': label } }}
    />
  )
}

interface FormatChoice {
  formats: readonly ConsoleFormat[]
  selectedId: string | null
  onPick: (formatId: string) => unknown
}
const isSelected = (id: string, selectedId: string | null) => selectedId !== null && sameFormat(selectedId, id)
/** All that there are, by shape. */
export const buildFormatMenuItems = ({ formats, selectedId, onPick }: FormatChoice): Entry[] =>
  buildRenderFormatOptionGroups(formats).flatMap(({ label, options }) => [
    label,
    ...options.map(({ id, name, inPresentation, intentBadge, detail }) => ({
      label: name,
      note: [inPresentation && 'In this presentation', intentBadge, detail].filter(Boolean).join(' · '),
      isOn: isSelected(id, selectedId),
      act: () => onPick(id),
    })),
  ])
const ofDeckAlone = ({ formats, selectedId, onPick }: FormatChoice): Entry[] =>
  formats
    .filter(({ id }) => !sameFormat(id, 'stage'))
    .map(({ id, name }) => ({ label: name, isOn: isSelected(id, selectedId), act: () => onPick(id) }))

function formatEntries(id: string, selectedId: string | null, isBrief: boolean): Entry[] {
  const { ovcPresentationFormats: formats } = useEditorStore.getState()
  const onPick = (formatId: string | null) => ovcSetDestinationFormat(id, formatId)
  return [
    { label: 'Inherit from render (default)', isOn: !selectedId, act: () => onPick(null) },
    ...(isBrief ? ofDeckAlone : buildFormatMenuItems)({ formats, selectedId, onPick }),
  ]
}

interface ChipsProps extends Props {
  /** Offers only the formats that the presentation has. */
  isBrief?: boolean
}
function DestinationFormatChip({ destination, isBrief = false }: ChipsProps) {
  const pin = pinnedFormatOf(destination)
  const { formatId, format, themeId } = useRenderTarget(destination)
  const source = useEditorStore((state) => state.ovcRenderFormatSources[formatThemeKey(formatId, themeId)])
  const fallback = source && describeFormatFallback(source)
  const name = (format ?? getCanvasFormat(formatId))?.label ?? formatId
  const isMissing = useEditorStore(({ ovcActivePresentationFile: file, ovcActiveSlideId }) => {
    const slide = file?.slides.find(({ id }) => id === ovcActiveSlideId)
    return slide && !Object.keys(slide.variants).some((key) => sameFormat(formatIdOfVariantKey(key), formatId))
  })
  const otherwise = isMissing ? 'Format not on this slide — will synthesize' : `Format: ${name}`
  return (
    <ChoiceChip
      name={`Format of ${destination.label}`}
      label={pin ? name : 'Inherited'}
      tip={fallback?.detail ?? otherwise}
      isWarning={fallback?.warning}
      entries={() => formatEntries(destination.id, pin, isBrief)}
    />
  )
}

function DestinationThemeChip({ destination }: Props) {
  const isPaired = destination.kind === 'ov-device'
  const themeId = ownThemeOf(destination)
  const none = isPaired ? 'Session’s theme' : 'Follows the renderer'
  const setTheme = (to: string | null) =>
    (isPaired ? ovcSetDestinationScreenTheme : ovcSetDestinationStageTheme)(destination.id, to)
  return (
    <ChoiceChip
      name={`Theme of ${destination.label}`}
      label={useThemeName(themeId) ?? 'No own theme'}
      tip="Screen theme — re-pours every slide in this theme's style; slides with no layout in this theme keep their own design"
      entries={() => themeEntries(themeId, none, setTheme)}
    />
  )
}

export const DestinationChips = ({ destination, isBrief = false }: ChipsProps) => (
  <Box sx={{ display: 'flex', gap: 0.75 }}>
    {destination.kind !== 'ov-device' && <DestinationFormatChip {...{ destination, isBrief }} />}
    <DestinationThemeChip destination={destination} />
  </Box>
)

/** A stage screen shows less until somebody asks for more. */
const stageNotes: Partial<Record<keyof ContentFlags, { unset: string; off?: string }>> = {
  showBackgrounds: { unset: 'Off — a stage screen shows the words on black unless you switch this on.' },
  showAnimations: {
    unset: 'Off — a stage screen cuts between slides and holds text still unless you switch this on.',
    off: 'Slides cut and text arrives instantly on this screen.',
  },
}

export function ScreenShowsSettings({ destination }: Props) {
  const { content, intent } = useRenderTarget(destination)
  const stageNoteOf = (flag: keyof ContentFlags) =>
    intent === 'stage' ? stageNotes[flag]?.[destination.opts[flag] === undefined ? 'unset' : 'off'] : undefined
  return (
    <ContentSwitches
      place="screen"
      content={content}
      offNoteOf={stageNoteOf}
      onChange={(flag, isOn) => void ovcSetDestinationContent(destination.id, { [flag]: isOn })}
    />
  )
}
