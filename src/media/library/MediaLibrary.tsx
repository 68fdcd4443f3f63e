import Box from '@mui/material/Box'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import { useState } from 'react'
import { addMediaToOpenSlide, type PlacementMode } from '../../hooks/media/placeOnOpenSlide.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import { resolveMediaForPlacement, type MediaDragItem } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { CollectionsTab } from '../packs/CollectionsTab.tsx'
import { SearchField } from '../parts.tsx'
import { useAssetService } from '../useProjectAssets.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { QuietButton } from '../../ui/dialogs/buttons.tsx'
import { LibraryContext, type LibraryActions } from './libraryActions.ts'
import { MediaDetailsPopover } from './MediaDetailsPopover.tsx'
import { MediaTileMenu } from './MediaTileMenu.tsx'
import { ProjectMediaTab } from './ProjectMediaTab.tsx'
import { UserMediaFoldersTab } from './UserMediaFoldersTab.tsx'

const sections = { Project: ProjectMediaTab, Folders: UserMediaFoldersTab, Collections: CollectionsTab }
type Section = keyof typeof sections
/** Whoever goes to another tab of the side panel and comes back finds the list that they left. */
let lastSection: Section = 'Project'
const remember = (section: Section) => (lastSection = section)

interface Pointed {
  item: MediaDragItem
  anchorPosition: { top: number; left: number }
}
type OnSelect = (media: PlaceableMedia) => void

function useActions(onSelect: OnSelect | undefined) {
  const assets = useAssetService()
  const hasSelection = useEditorStore((state) => state.selectedLayerIds.length > 0)
  const [menu, setMenu] = useState<Pointed | null>(null)
  const [details, setDetails] = useState<Pointed | null>(null)
  const place = (item: MediaDragItem, mode: PlacementMode) => void addMediaToOpenSlide(item, mode, assets)
  const pick = async (item: MediaDragItem) => {
    const media = await resolveMediaForPlacement(item, assets).catch(() => null)
    if (media) onSelect?.(media)
    else toastService.error(`Couldn't load "${item.name || 'that media'}".`)
  }
  const reveal = async (assetHash: string) => {
    const path = await assets?.getAssetFilePath(assetHash)
    if (path) await globalThis.desktopAPI?.showItemInFolder(path)
  }
  const actions: LibraryActions = {
    isPicking: onSelect !== undefined,
    choose: (item) => (onSelect ? void pick(item) : place(item, 'auto')),
    add: (item, { altKey }) => place(item, altKey ? 'background' : 'layer'),
    openMenu: (item, { clientX, clientY }) => setMenu({ item, anchorPosition: { top: clientY, left: clientX } }),
  }
  const popups = (
    <>
      {menu && (
        <MediaTileMenu
          anchorPosition={menu.anchorPosition}
          hasSelection={hasSelection}
          onClose={() => setMenu(null)}
          onAddToCanvas={() => place(menu.item, 'layer')}
          onSetBackground={() => place(menu.item, 'background')}
          onReplaceSelected={() => place(menu.item, 'replace')}
          onProperties={() => setDetails(menu)}
          onRevealInProject={menu.item.assetHash && hasHost() ? () => void reveal(menu.item.assetHash!) : undefined}
        />
      )}
      {details && (
        <MediaDetailsPopover
          anchorPosition={details.anchorPosition}
          dragRef={details.item}
          assetService={assets}
          onClose={() => setDetails(null)}
        />
      )}
    </>
  )
  return { actions, popups }
}

/** Pictures and clips for the open slide; with `onSelect`, for whoever asks. It fills the height that it is given. */
export function MediaLibrary({ onSelect }: { onSelect?: OnSelect }) {
  const [section, setSection] = useState(lastSection)
  const [query, setQuery] = useState('')
  const { actions, popups } = useActions(onSelect)
  const Shown = sections[section]
  return (
    <LibraryContext value={actions}>
      <Box sx={{ height: '100%', display: 'flex', flexDirection: 'column' }}>
        <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1, p: 1.5, pb: 1, '& > *': { flex: '1 1 190px' } }}>
          {hasHost() && (
            <ToggleButtonGroup
              exclusive
              size="small"
              aria-label="Where to look"
              value={section}
              onChange={(_event, next: Section | null) => next && setSection(remember(next))}
            >
              {Object.keys(sections).map((name) => (
                <ToggleButton key={name} value={name} sx={{ flex: 'auto', px: 0.5, py: 0.4, textTransform: 'none' }}>
                  {name}
                </ToggleButton>
              ))}
            </ToggleButtonGroup>
          )}
          <Box sx={{ display: 'flex' }}>
            <SearchField label="Search media" value={query} onChange={setQuery} />
          </Box>
        </Box>
        <Box sx={{ flex: 1, minHeight: 0, overflowY: 'auto' }}>
          <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 1.25, px: 1.5, pb: 1.5 }}>
            <Shown query={query} onQueryUsed={() => setQuery('')} />
          </Box>
        </Box>
      </Box>
      {popups}
    </LibraryContext>
  )
}

/** Asks for one picture or clip. What lies outside the project is brought into it first. */
export function MediaLibraryDialog({ onSelect, onClose }: { onSelect: OnSelect; onClose: () => void }) {
  return (
    <DialogFrame
      title="Choose Media"
      isBare
      maxWidth="md"
      onClose={onClose}
      actions={<QuietButton onClick={onClose}>Cancel</QuietButton>}
    >
      <Box sx={{ height: 460, minHeight: 0, px: 1.5 }}>
        <MediaLibrary
          onSelect={(media) => {
            onSelect(media)
            onClose()
          }}
        />
      </Box>
    </DialogFrame>
  )
}
