import MoreVert from '@mui/icons-material/MoreVert'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { useSyncExternalStore } from 'react'
import { livePalette } from '../../../../ui/theme/livePalette.ts'
import { openOutputsPanel } from '../../../../ui/requests/panelRequests.ts'
import type { OutputDestination } from '../../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { onPosted, postedTo } from '../../air/posting.ts'
import { formatThemeKey, pinnedFormatOf } from '../../outputs/destinationFormat.ts'
import { isLocalDestination } from '../../outputs/destinationKinds.ts'
import {
  ovcArmDestination,
  ovcDisarmDestination,
  ovcHoldDestination,
  ovcRemoveDestination,
} from '../../outputs/destinations.ts'
import { destinationStatusText, pairedScreenStatus } from '../../outputs/outputWords.ts'
import type { RenderTarget } from '../../outputs/renderGroups.ts'
import { ovcSetDestinationFormat } from '../../outputs/routing.ts'
import { tellAudience } from '../../ports.ts'
import { useStateStill } from '../../program/useStateStill.ts'
import { caption, focusRing, IconAction, oneLine, useChoiceMenu, type Entry } from '../controls.tsx'
import { AddDestinationControl } from '../outputs/AddDestinationControl.tsx'
import { DestinationChips } from '../outputs/destinationFields.tsx'
import { useThemeName } from '../outputs/screenChoices.ts'
import { useDestinations } from '../outputs/useRenderSourceRows.ts'

function cardEntries(destination: OutputDestination, isHeld: boolean): Entry[] {
  const { id, kind, status, comingSoon } = destination
  const isArmed = status === 'armed' || status === 'arming'
  const isStage = pinnedFormatOf(destination) === 'stage'
  return [
    !comingSoon && {
      label: isArmed ? 'Disarm' : 'Arm',
      act: () => (isArmed ? ovcDisarmDestination : ovcArmDestination)(id),
    },
    status === 'armed' &&
      kind !== 'broadcast' && {
        label: isHeld ? 'Release' : 'Hold',
        testId: 'dest-hold-toggle',
        act: () => ovcHoldDestination(id),
      },
    !comingSoon &&
      isLocalDestination(kind) && {
        label: 'Stage screen',
        testId: 'stage-screen-toggle',
        isOn: isStage,
        act: () => ovcSetDestinationFormat(id, isStage ? null : 'stage'),
      },
    kind === 'ov-device' && {
      label: `${pairedScreenStatus(destination, false).hasContent ? 'Update screen' : 'Send to screen'}…`,
      testId: 'ov-device-send-content',
      act: () => tellAudience((audience) => audience.sendContent(destination)),
    },
    { label: 'Settings…', act: () => openOutputsPanel({ destinationId: id }) },
    { label: 'Remove', isRisky: true, act: () => ovcRemoveDestination(id) },
  ]
}

function emptyText({ kind, status, comingSoon }: OutputDestination): string {
  if (comingSoon) return 'Coming soon'
  if (kind === 'ov-device') return status === 'armed' ? 'Assigned' : 'Click to send your session'
  return status === 'armed' ? 'No slide' : 'Click to arm'
}

/** A click turns an output on, but never off: a slip of the hand must not darken the room. */
function CardPicture({
  destination,
  isHeld,
  openMenu,
}: {
  destination: OutputDestination
  isHeld: boolean
  openMenu: ReturnType<typeof useChoiceMenu>[0]
}) {
  const { id, label, status } = destination
  const isOn = status === 'armed' || status === 'arming'
  const still = useStateStill(useSyncExternalStore(onPosted, () => postedTo(id))?.state ?? null)
  return (
    <ButtonBase
      aria-label={isOn ? `Picture of ${label}` : `Arm ${label}`}
      disabled={destination.comingSoon ?? false}
      onClick={(event) => (isOn ? openMenu(event) : void ovcArmDestination(id))}
      sx={{
        ...caption,
        ...focusRing,
        flex: 'none',
        width: 96,
        height: 56,
        fontSize: 11,
        overflow: 'hidden',
        bgcolor: '#000000',
        border: `2px solid ${isHeld ? livePalette.warning : isOn ? livePalette.accent : 'var(--border-default)'}`,
        borderRadius: '4px',
      }}
    >
      {still ? (
        <img src={still} alt="" style={{ width: '100%', height: '100%', objectFit: 'contain' }} />
      ) : (
        emptyText(destination)
      )}
    </ButtonBase>
  )
}

/** How a stage screen lays its words out, now and on the next slide. */
function StageLayoutBadge({ target: { formatId, themeId } }: { target: RenderTarget }) {
  const key = formatThemeKey(formatId, themeId)
  const layout = useEditorStore((state) => state.ovcRenderTemplateInfo[key]?.templateName)
  const next = useEditorStore((state) => state.ovcNextTemplateInfo[key]?.templateName)
  const isOwnTheme = useEditorStore((state) => themeId !== null && themeId !== state.activeThemeId)
  const themeName = useThemeName(themeId)
  return (
    layout && (
      <Box
        data-testid="stage-layout-badge"
        title={next && `Next: ${next}`}
        sx={{ ...caption, ...oneLine, fontSize: 11 }}
      >
        {isOwnTheme ? `${layout} · ${themeName}` : layout}
      </Box>
    )
  )
}

function DestinationCard({ destination }: { destination: OutputDestination }) {
  const { id, label, status, recovering } = destination
  const isHeld = useEditorStore((state) => id in state.ovcHeldDestinationIds)
  const target = useSyncExternalStore(onPosted, () => postedTo(id))?.target
  const [openMenu, menu] = useChoiceMenu(() => cardEntries(destination, isHeld))
  const color = isHeld || recovering ? 'warning.main' : status === 'error' ? 'error.light' : 'text.secondary'
  const mark = recovering ? 'destination-recovering' : isHeld ? `dest-held-badge-${id}` : undefined
  return (
    <Box component="li" sx={{ mb: 1.25 }}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, mb: 0.5 }}>
        <CardPicture destination={destination} isHeld={isHeld} openMenu={openMenu} />
        <Box sx={{ flex: 1, minWidth: 0 }}>
          <Box sx={{ ...oneLine, fontSize: 13, fontWeight: 600 }}>{label}</Box>
          <Box data-testid={mark} sx={{ fontSize: 11, color }}>
            {isHeld && !recovering
              ? 'Held — showing its current frame until released'
              : destinationStatusText(destination)}
          </Box>
          {target?.intent === 'stage' && <StageLayoutBadge target={target} />}
        </Box>
        <IconAction label={`Options of ${label}`} Icon={MoreVert} aria-haspopup="menu" onClick={openMenu} />
        {menu}
      </Box>
      {!destination.comingSoon && <DestinationChips destination={destination} isBrief />}
    </Box>
  )
}

/** Each output with what it shows now. */
export function LiveDestinationsPanel() {
  const destinations = useDestinations()
  return (
    <>
      <Box component="ul" aria-label="Live Destinations" sx={{ listStyle: 'none', m: 0, p: 0 }}>
        {destinations.map((destination) => (
          <DestinationCard key={destination.id} destination={destination} />
        ))}
      </Box>
      {!destinations.length && <Box sx={{ ...caption, mb: 0.5 }}>No destinations yet</Box>}
      <AddDestinationControl />
    </>
  )
}
