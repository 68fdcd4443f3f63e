import CleaningServicesOutlined from '@mui/icons-material/CleaningServicesOutlined'
import FolderOutlined from '@mui/icons-material/FolderOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { Suspense, useCallback, useMemo, useState, type ReactNode } from 'react'
import { useStore } from 'zustand'
import { folderState } from '../../hooks/projectFolder/folderState.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { AssetService } from '../../services/projectFolder/assets/AssetService.ts'
import { renditionKeys } from '../../services/projectFolder/assets/renditions.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { NameDialog } from '../../themes/index.ts'
import { mediaDialogs } from '../mediaDialogs.ts'
import { EmptyNote, Grid, matches, SearchField } from '../parts.tsx'
import { useAnswer } from '../useAnswer.ts'
import { useAssetService, useProjectAssets } from '../useProjectAssets.ts'
import { cardWidth } from './Card.tsx'
import { ContentItemCard } from './ContentItemCard.tsx'
import {
  assetEntryToContentItem,
  exportFileToContentItem,
  listExportFiles,
  scanAssetFolder,
  type ContentItem,
} from './contentItems.ts'
import { ContentSelectionBar } from './ContentSelectionBar.tsx'
import { FileCard } from './FileCard.tsx'
import { groupFiles, type FileSection } from './fileSections.ts'
import { MountedWorkspaceView } from './MountedWorkspaceView.tsx'
import { QuickLookOverlay } from './QuickLookOverlay.tsx'

const { getState } = useEditorStore

/** Renditions are no media of their own: the cleanup tells of them. */
function useMediaItems(assets: AssetService): Record<'Media' | 'Exports', ContentItem[]> {
  const entries = useProjectAssets()
  const stored = useMemo(() => {
    const derived = new Set(entries?.flatMap(renditionKeys))
    return entries?.filter(({ hash }) => !derived.has(hash)).map(assetEntryToContentItem) ?? []
  }, [entries])
  const fs = globalThis.desktopAPI?.fs
  const scan = useCallback(() => scanAssetFolder(fs!, assets.getFolderPath()), [fs, assets])
  const list = useCallback(
    async () => (await listExportFiles(fs!, assets.getFolderPath())).map(exportFileToContentItem),
    [fs, assets],
  )
  const scanned = useAnswer(fs && entries?.length === 0 ? scan : null)
  return { Media: scanned ?? stored, Exports: useAnswer(fs ? list : null) ?? [] }
}

const Section = ({ title, count, children }: { title: string; count: number; children: ReactNode }) => (
  <Box component="section" aria-label={title} sx={{ mb: 3 }}>
    <Typography variant="h6" component="h3" sx={{ mb: 1 }}>
      {title} ({count})
    </Typography>
    {children}
  </Box>
)

const Files = ({
  section: { title, count, folders },
  onOpen,
}: {
  section: FileSection
  onOpen: (fileId: string) => void
}) => (
  <Section title={title} count={count}>
    {folders.map(({ name, files }) => (
      <Box key={name}>
        {name && (
          <Typography
            component="h4"
            color="text.secondary"
            sx={{ display: 'flex', alignItems: 'center', gap: 0.75, mt: 1.5, mb: 1 }}
          >
            <FolderOutlined fontSize="small" /> {name} ({files.length})
          </Typography>
        )}
        <Grid items={files} leastWidth={cardWidth}>
          {(listed) => <FileCard key={listed.file?.id ?? listed.filename} listed={listed} onOpen={onOpen} />}
        </Grid>
      </Box>
    ))}
  </Section>
)

function useNamePrompt() {
  const [asked, setAsked] = useState<{ suggested: string; answer: (name: string | null) => void } | null>(null)
  const close = () => {
    asked?.answer(null)
    setAsked(null)
  }
  return {
    prompt: (suggested: string) => new Promise<string | null>((answer) => setAsked({ suggested, answer })),
    dialog: asked && (
      <NameDialog
        title="New Presentation"
        label="Name"
        defaultValue={asked.suggested}
        onSubmit={asked.answer}
        onClose={close}
      />
    ),
  }
}

interface Props {
  /** After a file was opened. */
  onOpened?: () => void
}
interface ListsProps extends Props {
  assets: AssetService
  query: string
}
function Lists({ assets, query, onOpened }: ListsProps) {
  const files = useEditorStore((state) => state.files)
  const sections = groupFiles(files, getProjectFileService().manifest?.files ?? [], query)
  const media = Object.entries(useMediaItems(assets))
  const found = media
    .map(([title, items]) => ({ title, items: items.filter(({ name }) => matches(name, query)) }))
    .filter(({ items }) => items.length)
  const [selectedIds, setSelectedIds] = useState<string[]>([])
  const [lookedAt, setLookedAt] = useState<ContentItem | null>(null)
  const { prompt, dialog } = useNamePrompt()
  const selected = selectedIds.flatMap((id) => media.flatMap(([, items]) => items).find((item) => item.id === id) ?? [])
  const toggle = (id: string) =>
    setSelectedIds((ids) => (ids.includes(id) ? ids.filter((one) => one !== id) : [...ids, id]))
  const openFile = (fileId: string) => {
    const { activeFileId, files: all } = getState()
    if (fileId !== activeFileId) void getState().setActiveFile(fileId)
    getState().setEditorMode(all.find(({ id }) => id === fileId)?.fileType === 'document' ? 'document' : 'design')
    onOpened?.()
  }
  return (
    <>
      <Box sx={{ flex: 1, minHeight: 0, overflowY: 'auto', px: 3, pt: 0.5 }}>
        {!sections.length && !found.length && (
          <EmptyNote title={query ? 'Nothing in this project has that name' : 'This project is empty'} />
        )}
        {sections.map((section) => (
          <Files key={section.title} section={section} onOpen={openFile} />
        ))}
        {found.map(({ title, items }) => (
          <Section key={title} title={title} count={items.length}>
            <Grid items={items} leastWidth={cardWidth}>
              {(item) => (
                <ContentItemCard
                  key={item.id}
                  item={item}
                  assets={assets}
                  isSelected={selectedIds.includes(item.id)}
                  onClick={() => toggle(item.id)}
                  onQuickLook={() => setLookedAt(item)}
                />
              )}
            </Grid>
          </Section>
        ))}
      </Box>
      <ContentSelectionBar
        selectedItems={selected}
        context={{ assets, promptPresentationName: prompt, openFile }}
        onClearSelection={() => setSelectedIds([])}
      />
      {lookedAt && (
        <QuickLookOverlay item={lookedAt} projectPath={assets.getFolderPath()} onClose={() => setLookedAt(null)} />
      )}
      <Suspense fallback={null}>{dialog}</Suspense>
    </>
  )
}

/** What the open project holds: its files, its media and its exports. It fills the height that it is given. */
export function ProjectContentsView({ onOpened, cornerRoom = 0 }: Props & { cornerRoom?: number }) {
  const assets = useAssetService()
  const isGuest = useStore(folderState, (state) => state.isRemoteWorkspaceMounted)
  const name = useEditorStore((state) => state.currentProjectName)
  const [query, setQuery] = useState('')
  if (isGuest) return <MountedWorkspaceView onOpened={onOpened} />
  return (
    <Box sx={{ height: '100%', display: 'flex', flexDirection: 'column' }}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.5, px: 3, py: 2, mr: `${cornerRoom}px` }}>
        <Typography variant="h2" noWrap sx={{ flex: 1 }}>
          {assets ? name : 'No project is open'}
        </Typography>
        <Box sx={{ display: 'flex', width: 240 }}>
          <SearchField label="Search this project" value={query} onChange={setQuery} />
        </Box>
        {assets && !getProjectFileService().isReadOnly() && (
          <Button
            size="small"
            color="inherit"
            startIcon={<CleaningServicesOutlined />}
            onClick={() => mediaDialogs.open('cleanup')}
          >
            Clean Up Assets…
          </Button>
        )}
      </Box>
      {assets && <Lists key={assets.getProjectPath()} assets={assets} query={query} onOpened={onOpened} />}
    </Box>
  )
}
