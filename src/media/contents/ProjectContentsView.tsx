import CleaningServicesOutlined from '@mui/icons-material/CleaningServicesOutlined'
import FolderOutlined from '@mui/icons-material/FolderOutlined'
import NoteAddOutlined from '@mui/icons-material/NoteAddOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { Suspense, useCallback, useMemo, useState, type ReactNode } from 'react'
import { useStore } from 'zustand'
import { runCommand } from '../../ui/commands/registry.ts'
import { folderState } from '../../hooks/projectFolder/folderState.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { AssetService } from '../../services/projectFolder/assets/AssetService.ts'
import { renditionKeys } from '../../services/projectFolder/assets/renditions.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { NameDialog } from '../../ui/dialogs/NameDialog.tsx'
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
import { groupFiles, unloadedEntries, type FileSection } from './fileSections.ts'
import { ItemFolders } from './ItemFolders.tsx'
import { MountedWorkspaceView } from './MountedWorkspaceView.tsx'
import { ActionCard } from './placeCards.tsx'
import { QuickLookOverlay } from './QuickLookOverlay.tsx'
import { DriveCopiesSlot } from '../slots.ts'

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
function openFile(fileId: string): void {
  const { activeFileId, files } = getState()
  if (fileId !== activeFileId) void getState().setActiveFile(fileId)
  getState().setEditorMode(files.find(({ id }) => id === fileId)?.fileType === 'document' ? 'document' : 'design')
}

function FileList({ query, onOpened }: Props & { query: string }) {
  const files = useEditorStore((state) => state.files)
  // Only once: the project's list follows a renaming or a deletion a moment later than the editor's.
  const [unloaded] = useState(() => unloadedEntries(files, getProjectFileService().manifest?.files ?? []))
  const sections = groupFiles(files, unloaded, query)
  const leaveFor = (go: () => unknown) => {
    onOpened?.()
    void go()
  }
  if (!sections.length && query) return <EmptyNote title="No file of this project has that name" />
  if (!sections.length)
    return (
      <Box sx={{ display: 'grid', width: 260, mb: 3 }}>
        <ActionCard
          icon={<NoteAddOutlined />}
          label="New file"
          subtitle="This project has none yet"
          onClick={() => leaveFor(() => runCommand('new-file'))}
        />
      </Box>
    )
  return sections.map((section) => (
    <Files key={section.title} section={section} onOpen={(fileId) => leaveFor(() => openFile(fileId))} />
  ))
}

/** In the order in which they were chosen. */
function useSelection(items: readonly ContentItem[]) {
  const [ids, setIds] = useState<string[]>([])
  return {
    selected: ids.flatMap((id) => items.find((item) => item.id === id) ?? []),
    toggle: (id: string) => setIds(ids.includes(id) ? ids.filter((one) => one !== id) : [...ids, id]),
    clear: () => setIds([]),
  }
}

function Lists({ assets, query, onOpened }: Props & { assets: AssetService; query: string }) {
  const media = useMediaItems(assets)
  const { selected, toggle, clear } = useSelection(Object.values(media).flat())
  const [lookedAt, setLookedAt] = useState<ContentItem | null>(null)
  const { prompt, dialog } = useNamePrompt()
  const showMade = (fileId: string) => {
    openFile(fileId)
    onOpened?.()
  }
  const card = (item: ContentItem) => (
    <ContentItemCard
      key={item.id}
      {...{ item, assets }}
      isSelected={selected.includes(item)}
      onClick={() => toggle(item.id)}
      onQuickLook={() => setLookedAt(item)}
    />
  )
  const section = (title: string, items: ContentItem[]) =>
    items.length > 0 && (
      <Section key={title} title={title} count={items.length}>
        <ItemFolders items={items} isFlat={query !== ''} card={card} />
      </Section>
    )
  return (
    <>
      <Box sx={{ flex: 1, minHeight: 0, overflowY: 'auto', px: 3, pt: 0.5 }}>
        <FileList query={query} onOpened={onOpened} />
        {Object.entries(media).map(([title, items]) =>
          section(
            title,
            items.filter(({ name }) => matches(name, query)),
          ),
        )}
      </Box>
      <ContentSelectionBar
        selectedItems={selected}
        context={{ assets, promptPresentationName: prompt, openDesignEditor: showMade }}
        onClearSelection={clear}
      />
      {lookedAt && (
        <QuickLookOverlay item={lookedAt} projectPath={assets.getFolderPath()} onClose={() => setLookedAt(null)} />
      )}
      <Suspense fallback={null}>{dialog}</Suspense>
    </>
  )
}

/** What the open project holds: its files, its media and its exports. It fills the height that it is given. */
export function ProjectContentsView({ onOpened }: Props) {
  const assets = useAssetService()
  const isGuest = useStore(folderState, (state) => state.isRemoteWorkspaceMounted)
  const name = useEditorStore((state) => state.currentProjectName)
  const [query, setQuery] = useState('')
  if (isGuest) return <MountedWorkspaceView onOpened={onOpened} />
  return (
    <Box sx={{ height: '100%', display: 'flex', flexDirection: 'column' }}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.5, px: 3, py: 2 }}>
        <Typography variant="h2" noWrap sx={{ flex: 1 }}>
          {assets ? name : 'No project is open'}
        </Typography>
        <Suspense>
          <DriveCopiesSlot />
        </Suspense>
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
