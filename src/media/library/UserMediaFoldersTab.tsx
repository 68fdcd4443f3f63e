import Close from '@mui/icons-material/Close'
import CreateNewFolderOutlined from '@mui/icons-material/CreateNewFolderOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Checkbox from '@mui/material/Checkbox'
import CircularProgress from '@mui/material/CircularProgress'
import FormControlLabel from '@mui/material/FormControlLabel'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import { useCallback, useEffect, useState } from 'react'
import { pickFolder } from '../../services/app/pickFolder.ts'
import { toastService } from '../../services/app/toastService.ts'
import * as registry from '../../services/mediaFolders/userMediaFolders.ts'
import type { FolderMediaItem, UserMediaFolder } from '../../services/mediaFolders/userMediaFolders.ts'
import { EmptyNote, Grid, matches } from '../parts.tsx'
import { folderThumbnail } from './folderThumbnails.ts'
import { useTileOf } from './libraryActions.ts'
import { MediaTile } from './MediaTile.tsx'

const tellFailure = (error: unknown) => toastService.error(error instanceof Error ? error.message : String(error))
/** A folder that is being filled reports every file. */
const settleMs = 400

/** How many lists show each folder; the host keeps one watcher for all of them. */
const shownCounts = new Map<string, number>()

function watchShownFolder(path: string): () => void {
  const { fs } = globalThis.desktopAPI!
  const count = (change: number) => {
    const shown = (shownCounts.get(path) ?? 0) + change
    shownCounts.set(path, shown)
    return shown
  }
  count(1)
  fs.watch(path).catch(() => {})
  return () => {
    if (!count(-1)) fs.unwatch(path).catch(() => {})
  }
}

function useFolderMedia({ path, recursive }: UserMediaFolder): FolderMediaItem[] | null {
  const [items, setItems] = useState<FolderMediaItem[] | null>(null)
  useEffect(() => {
    const { fs } = globalThis.desktopAPI!
    let [newest, timer] = [0, 0]
    const list = async () => {
      const turn = ++newest
      // It may have been added on another computer that shares the workspace.
      await fs.addAllowedPath(path).catch(() => {})
      const found = await registry.listFolderMedia(fs.readdir, path, recursive)
      if (turn === newest) setItems(found)
    }
    const stopListening = fs.onChanged((change) => {
      if (change.path !== path) return
      clearTimeout(timer)
      timer = window.setTimeout(() => void list(), settleMs)
    })
    void list()
    return () => {
      newest++
      clearTimeout(timer)
      stopListening()
    }
  }, [path, recursive])
  useEffect(() => watchShownFolder(path), [path])
  return items
}

function FolderTile({ item: { path, name, kind, mtime } }: { item: FolderMediaItem }) {
  const src = globalThis.desktopAPI!.asset.toProtocolUrl(path)
  return (
    <MediaTile
      {...useTileOf({ kind, name, src, source: 'folder' })}
      loadThumbnail={useCallback(() => folderThumbnail(src, kind, mtime), [src, kind, mtime])}
      hoverPreviewSources={kind === 'video' ? [{ src }] : []}
    />
  )
}

function UserMediaFolderSection({ folder, query }: { folder: UserMediaFolder; query: string }) {
  const { id, name, path, recursive } = folder
  const items = useFolderMedia(folder)
  const found = items?.filter((item) => matches(item.name, query)) ?? []
  return (
    <Box component="section" aria-label={name} sx={{ minWidth: 0 }}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1 }}>
        <Typography noWrap title={path} sx={{ fontWeight: 600 }}>
          {name}
        </Typography>
        <Typography variant="caption" color="text.secondary" sx={{ flex: 1 }}>
          {items ? found.length : <CircularProgress size={12} aria-label="Listing" />}
        </Typography>
        <IconButton
          size="small"
          aria-label={`Remove ${name}`}
          title="Take it off this list; the folder itself stays"
          onClick={() => void registry.removeUserMediaFolder(id).catch(tellFailure)}
        >
          <Close sx={{ fontSize: 16 }} />
        </IconButton>
      </Box>
      <FormControlLabel
        label="Include subfolders"
        control={<Checkbox size="small" checked={Boolean(recursive)} sx={{ py: 0.25 }} />}
        onChange={(_event, isOn) => void registry.setUserMediaFolderRecursive(id, isOn).catch(tellFailure)}
        slotProps={{ typography: { variant: 'body2', color: 'text.secondary' } }}
        sx={{ mb: 0.75 }}
      />
      {items?.length === 0 && <EmptyNote title="No images or videos in this folder" />}
      <Grid items={found}>{(item) => <FolderTile key={item.path} item={item} />}</Grid>
    </Box>
  )
}

async function addFolder(): Promise<void> {
  const path = await pickFolder()
  if (!path) return
  await registry.addUserMediaFolder(path)
  toastService.success('Folder added — its photos and videos are ready to drag in')
}

export function UserMediaFoldersTab({ query }: { query: string }) {
  const [folders, setFolders] = useState<readonly UserMediaFolder[] | null>(null)
  useEffect(() => {
    registry.loadUserMediaFolders().then(setFolders, tellFailure)
    return registry.onUserMediaFoldersChanged(setFolders)
  }, [])
  return (
    <>
      <Button
        fullWidth
        size="small"
        variant="outlined"
        startIcon={<CreateNewFolderOutlined />}
        onClick={() => void addFolder().catch(tellFailure)}
      >
        Add folder…
      </Button>
      {folders?.length === 0 && (
        <EmptyNote title="No folders yet">
          Add a Downloads or Dropbox folder to browse its photos and videos here
        </EmptyNote>
      )}
      {folders?.map((folder) => (
        <UserMediaFolderSection key={folder.id} folder={folder} query={query} />
      ))}
    </>
  )
}
