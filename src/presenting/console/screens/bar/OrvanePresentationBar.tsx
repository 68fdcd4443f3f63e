import Notes from '@mui/icons-material/Notes'
import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import { useState, type DragEvent } from 'react'
import { livePalette } from '../../../../ui/theme/livePalette.ts'
import { PRESENTATION_DRAG_TYPE } from '../../../../ui/palette/presentationDrag.ts'
import { loadedPlaylistItem } from '../../../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { getLibraryService } from '../../../../services/projectFolder/library/LibraryService.ts'
import { getCanvasFormat, sameFormat } from '../../../../model/canvasFormats.ts'
import type { HeskFile } from '../../../../model/records.ts'
import { ovcSetActiveFormatId } from '../../deck/deck.ts'
import { canEditDeck } from '../../deck/writeBack.ts'
import { ovcSetWorkspaceUi } from '../../outputs/workspace.ts'
import { caption, ChoiceChip, IconAction, placeOfMenu, type MenuPlace } from '../controls.tsx'
import { AutoAdvancePill } from './AutoAdvancePill.tsx'
import { PresentationTimelineControls } from '../../../timeline/PresentationTimelineControls.tsx'
import { DeckSettings } from './DeckSettings.tsx'
import { ArrangementChip, ItemThemeChip, KeyChip } from './itemChips.tsx'

const { getState } = useEditorStore

/** The presentation's name, and the place in it. */
function HeaderPill({ name }: { name: string }) {
  const slideCount = useEditorStore((state) => state.ovcCurrentPresentationSlides.length)
  const slideIndex = useEditorStore((state) => state.ovcActiveStepIndex)
  const slides = slideCount === 1 ? '1 slide' : `${slideCount} slides`
  // A follower's copy can lack the slide that the host shows.
  const isHere = slideIndex !== null && slideIndex < slideCount
  return (
    <>
      <Typography component="h1" noWrap sx={{ fontSize: 15, fontWeight: 600 }}>
        {name || 'Presentation'}
      </Typography>
      <Box data-testid="header-pill-counter" sx={{ ...caption, flexShrink: 0 }}>
        {isHere ? `${slideIndex + 1} / ${slideCount}` : slides}
      </Box>
    </>
  )
}

function FormatChip({ deck }: { deck: HeskFile }) {
  const formats = useEditorStore((state) => state.ovcPresentationFormats)
  const activeId = useEditorStore((state) => state.ovcActiveFormatId)
  const nameOf = (id: string) => getCanvasFormat(id, deck.availableFormats)?.label ?? id
  const entries = () => [
    'Format',
    ...formats.map(({ id }) => ({
      label: nameOf(id),
      isOn: sameFormat(id, activeId),
      act: () => ovcSetActiveFormatId(id),
    })),
  ]
  const tip = 'Format of the slides here, and of every screen that follows the view'
  return formats.length > 1 && <ChoiceChip name="Format" tip={tip} label={nameOf(activeId)} entries={entries} />
}

function TextViewToggle() {
  const textView = useEditorStore((state) => state.ovcWorkspace?.ui.textView ?? false)
  return (
    <IconAction
      label="Text view"
      tip="Text view — uniform text-only tiles"
      data-testid="ovc-text-view-toggle"
      Icon={Notes}
      aria-pressed={textView}
      color={textView ? 'primary' : 'default'}
      onClick={() => ovcSetWorkspaceUi({ textView: !textView })}
    />
  )
}

/** Into a playlist. */
function dragPresentation(event: DragEvent, { id: fileId, name }: HeskFile): void {
  const item = loadedPlaylistItem(getState())
  const projectId = getLibraryService().resolveFileRef({ fileId })?.meta.projectId
  const ref = item?.kind === 'item' ? item.ref : projectId && { source: 'hesk', projectId, fileId }
  if (!ref) return event.preventDefault()
  event.dataTransfer.effectAllowed = 'copy'
  event.dataTransfer.setData(PRESENTATION_DRAG_TYPE, JSON.stringify({ ref, name }))
}

/** Names the presentation that is loaded, and says how it plays. */
export function OrvanePresentationBar({ deck }: { deck: HeskFile }) {
  const item = useEditorStore(loadedPlaylistItem)
  const canEdit = useEditorStore(canEditDeck)
  const [settingsPlace, setSettingsPlace] = useState<MenuPlace | null>(null)
  return (
    <Box
      role="toolbar"
      aria-label="Presentation"
      sx={{
        display: 'flex',
        flexWrap: 'wrap',
        alignItems: 'center',
        gap: '4px 8px',
        minHeight: 44,
        px: 1.5,
        py: 0.5,
        bgcolor: livePalette.zoneBg,
        borderBottom: '1px solid var(--border-subtle)',
      }}
    >
      <Box
        data-testid="ovc-presentation-bar-drag"
        onContextMenu={(event) => canEdit && setSettingsPlace(placeOfMenu(event))}
        draggable
        onDragStart={(event) => dragPresentation(event, deck)}
        sx={{ flex: '1 1 140px', minWidth: 0, display: 'flex', alignItems: 'baseline', gap: 1, cursor: 'grab' }}
      >
        <HeaderPill name={deck.name} />
      </Box>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.75, minWidth: 0 }}>
        {item?.kind === 'item' &&
          [ArrangementChip, KeyChip, ItemThemeChip].map((Chip, key) => <Chip key={key} deck={deck} item={item} />)}
        <FormatChip deck={deck} />
        {canEdit && <AutoAdvancePill deck={deck} />}
        <PresentationTimelineControls />
        <TextViewToggle />
        {canEdit && <DeckSettings deck={deck} place={settingsPlace} setPlace={setSettingsPlace} />}
      </Box>
    </Box>
  )
}
