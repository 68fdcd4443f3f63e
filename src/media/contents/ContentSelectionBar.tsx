import Close from '@mui/icons-material/Close'
import FolderOpenOutlined from '@mui/icons-material/FolderOpenOutlined'
import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import { loadCreatePresentationFromMedia } from '../../projects/onDemand.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { AssetService } from '../../services/projectFolder/assets/AssetService.ts'
import { mediaKindOfType } from '../../services/projectFolder/assets/mediaTypes.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import { resolveMediaForPlacement } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { pathInProject, type ContentItem } from './contentItems.ts'

export interface SelectionContext {
  assets: AssetService
  /** Null when the person thinks better of it. */
  promptPresentationName(suggested: string): Promise<string | null>
  openDesignEditor(fileId: string): unknown
}

const mediaOf = (items: readonly ContentItem[]) =>
  items.flatMap(({ source, meta, name }) => {
    const kind = mediaKindOfType(meta.mimeType)
    return kind && source.kind === 'asset' ? [{ kind, name, assetHash: source.assetHash }] : []
  })

/** One slide for each, in the order in which they were chosen. */
async function createPresentationFromSelectedMedia(items: readonly ContentItem[], context: SelectionContext) {
  const medias: PlaceableMedia[] = []
  for (const item of mediaOf(items)) {
    const media = await resolveMediaForPlacement(item, context.assets)
    if (media) medias.push(media)
  }
  if (!medias.length) return
  const suggested =
    medias.length === 1 &&
    medias[0]!.name
      ?.replace(/\.\w+$/, '')
      .replace(/[_-]+/g, ' ')
      .trim()
  const name = await context.promptPresentationName(suggested || 'New Presentation')
  const made =
    name && (await (await loadCreatePresentationFromMedia())({ medias, name, saveLocation: { kind: 'open' } }))
  if (made) await context.openDesignEditor(made.fileId)
}

const bulkActions = [
  {
    label: 'Create Presentation',
    Icon: SlideshowOutlined,
    isAvailable: (items: readonly ContentItem[]) => mediaOf(items).length > 0,
    execute: createPresentationFromSelectedMedia,
  },
  {
    label: 'Show in folder',
    Icon: FolderOpenOutlined,
    isAvailable: (items: readonly ContentItem[]) => items.length === 1 && hasHost(),
    execute: ([item]: readonly ContentItem[], { assets }: SelectionContext) =>
      globalThis.desktopAPI!.showItemInFolder(`${assets.getFolderPath()}/${pathInProject(item!)}`),
  },
]

interface Props {
  selectedItems: readonly ContentItem[]
  context: SelectionContext
  onClearSelection: () => void
}
export function ContentSelectionBar({ selectedItems, context, onClearSelection }: Props) {
  if (!selectedItems.length) return null
  const failed = (error: unknown) => toastService.error(error instanceof Error ? error.message : String(error))
  return (
    <Box
      role="toolbar"
      aria-label="Selection"
      sx={{ display: 'flex', alignItems: 'center', gap: 1, px: 3, py: 1, borderTop: '1px solid var(--border-default)' }}
    >
      <Typography sx={{ flex: 1, fontWeight: 600 }}>{selectedItems.length} selected</Typography>
      {bulkActions
        .filter(({ isAvailable }) => isAvailable(selectedItems))
        .map(({ label, Icon, execute }) => (
          <Button
            key={label}
            size="small"
            startIcon={<Icon />}
            onClick={() => void execute(selectedItems, context).catch(failed)}
          >
            {label}
          </Button>
        ))}
      <IconButton size="small" aria-label="Clear selection" onClick={onClearSelection}>
        <Close fontSize="small" />
      </IconButton>
    </Box>
  )
}
