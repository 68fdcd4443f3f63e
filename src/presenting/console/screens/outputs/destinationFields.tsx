import Box from '@mui/material/Box'
import Switch from '@mui/material/Switch'
import type { ContentFlags, OutputDestination } from '../../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { getCanvasFormat, sameFormat } from '../../../../services/projectFolder/model/canvasFormats.ts'
import { describeFormatFallback } from '../../air/renderStates.ts'
import { contentFlagNames } from '../../outputs/contentFlags.ts'
import { formatThemeKey, ownThemeOf, pinnedFormatOf } from '../../outputs/destinationFormat.ts'
import { ovcArmDestination, ovcDisarmDestination } from '../../outputs/destinations.ts'
import { buildRenderFormatOptionGroups, contentFlagLabels } from '../../outputs/outputWords.ts'
import { resolveRenderTarget, sourceOf, type RenderTarget } from '../../outputs/renderGroups.ts'
import {
  ovcSetDestinationContent,
  ovcSetDestinationFormat,
  ovcSetDestinationScreenTheme,
  ovcSetDestinationStageTheme,
} from '../../outputs/routing.ts'
import { caption, ChoiceChip, type Entry } from '../controls.tsx'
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

function formatEntries(id: string, pin: string | null): Entry[] {
  const groups = buildRenderFormatOptionGroups(useEditorStore.getState().ovcPresentationFormats)
  return [
    { label: 'Inherit from render (default)', isOn: !pin, act: () => ovcSetDestinationFormat(id, null) },
    ...groups.flatMap(({ label, options }) => [
      label,
      ...options.map((option) => ({
        label: option.name,
        note: [option.inPresentation && 'In this presentation', option.intentBadge, option.detail]
          .filter(Boolean)
          .join(' · '),
        isOn: pin !== null && sameFormat(pin, option.id),
        act: () => ovcSetDestinationFormat(id, option.id),
      })),
    ]),
  ]
}

function DestinationFormatChip({ destination }: Props) {
  const pin = pinnedFormatOf(destination)
  const { formatId, format, themeId } = useRenderTarget(destination)
  const source = useEditorStore((state) => state.ovcRenderFormatSources[formatThemeKey(formatId, themeId)])
  const fallback = source && describeFormatFallback(source)
  const name = (format ?? getCanvasFormat(formatId))?.label ?? formatId
  return (
    <ChoiceChip
      name={`Format of ${destination.label}`}
      label={pin ? name : 'Inherited'}
      tip={fallback?.detail ?? `Format: ${name}`}
      isWarning={fallback?.warning}
      entries={() => formatEntries(destination.id, pin)}
    />
  )
}

export function DestinationChips({ destination }: Props) {
  const isPaired = destination.kind === 'ov-device'
  const themeId = ownThemeOf(destination)
  const none = isPaired ? 'Session’s theme' : 'Follows the renderer'
  const setTheme = (to: string | null) =>
    (isPaired ? ovcSetDestinationScreenTheme : ovcSetDestinationStageTheme)(destination.id, to)
  return (
    <Box sx={{ display: 'flex', gap: 0.75 }}>
      {!isPaired && <DestinationFormatChip destination={destination} />}
      <ChoiceChip
        name={`Theme of ${destination.label}`}
        label={useThemeName(themeId) ?? 'No own theme'}
        tip="Screen theme — re-pours every slide in this theme's style; slides with no layout in this theme keep their own design"
        entries={() => themeEntries(themeId, none, setTheme)}
      />
    </Box>
  )
}

const notes: Record<keyof ContentFlags, { on: string; off: string; stageUnset?: string; stageOff?: string }> = {
  showOverlays: {
    on: 'Triggered overlays appear over the slide.',
    off: 'Triggered overlays are held back from this screen.',
  },
  showBackgrounds: {
    on: 'Shows the background behind the slide.',
    off: 'Slide only — the background never reaches this screen.',
    stageUnset: 'Off — a stage screen shows the words on black unless you switch this on.',
  },
  showAnimations: {
    on: 'Slide transitions and text builds play on this screen.',
    off: 'Text arrives instantly — no write-on animation on this screen.',
    stageUnset: 'Off — a stage screen cuts between slides and holds text still unless you switch this on.',
    stageOff: 'Slides cut and text arrives instantly on this screen.',
  },
}

export function ScreenShowsSettings({ destination }: Props) {
  const { content, intent } = useRenderTarget(destination)
  const noteOf = (flag: keyof ContentFlags) => {
    const { on, off, stageUnset, stageOff } = notes[flag]
    const ofStage = destination.opts[flag] === undefined ? stageUnset : stageOff
    return content[flag] ? on : (intent === 'stage' && ofStage) || off
  }
  return (
    <Box role="group" aria-label="Shows on this screen">
      <Box sx={{ ...caption, fontSize: 11, textTransform: 'uppercase' }}>Shows on this screen</Box>
      {contentFlagNames.map((flag) => (
        <Box
          key={flag}
          component="label"
          sx={{ display: 'flex', alignItems: 'center', gap: 1, mt: 0.5, fontSize: 13, cursor: 'pointer' }}
        >
          <Switch
            size="small"
            checked={content[flag]}
            onChange={(_, isOn) => void ovcSetDestinationContent(destination.id, { [flag]: isOn })}
            slotProps={{ input: { 'aria-label': contentFlagLabels[flag] } }}
          />
          <Box sx={{ flex: 'none', width: 88 }}>{contentFlagLabels[flag]}</Box>
          <Box sx={caption}>{noteOf(flag)}</Box>
        </Box>
      ))}
    </Box>
  )
}
