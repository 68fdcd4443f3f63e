import { errorText } from '../../services/app/errorText.ts'
import FolderOutlined from '@mui/icons-material/FolderOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import List from '@mui/material/List'
import ListItemButton from '@mui/material/ListItemButton'
import ListItemIcon from '@mui/material/ListItemIcon'
import ListItemText from '@mui/material/ListItemText'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import type { ProjectManifest } from '../../model/records.ts'
import { connectDropbox } from '../../services/projectFolder/storage/dropbox/connectDropbox.ts'
import { isDropboxConnected, readDropboxAuth } from '../../services/projectFolder/storage/dropbox/dropboxAuth.ts'
import { listDropboxProjectManifests } from '../../services/projectFolder/storage/dropbox/DropboxStorageBackend.ts'
import { dropboxSettings } from '../../services/projectFolder/storage/dropbox/dropboxSettings.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'

type Listing = { projects: ProjectManifest[] } | { problem: string } | null
function useDropboxProjects(isConnected: boolean): Listing {
  const [listing, setListing] = useState<Listing>(null)
  useEffect(() => {
    if (!isConnected) return
    let isCurrent = true
    const show = (next: Listing) => isCurrent && setListing(next)
    listDropboxProjectManifests().then(
      (projects) => show({ projects }),
      (error: unknown) => show({ problem: errorText(error) }),
    )
    return () => {
      isCurrent = false
    }
  }, [isConnected])
  return listing
}

function Connect({ onConnected }: { onConnected: () => void }) {
  const [isWaiting, setWaiting] = useState(false)
  const connect = async () => {
    setWaiting(true)
    const isConnected = await connectDropbox()
    setWaiting(false)
    if (isConnected) onConnected()
  }
  return (
    <Box sx={{ textAlign: 'center', py: 2 }}>
      <Typography sx={{ mb: 2 }}>Connect your Dropbox to keep projects in it.</Typography>
      <Button variant="contained" disabled={isWaiting} onClick={() => void connect()}>
        {isWaiting ? 'Waiting for Dropbox…' : 'Connect to Dropbox'}
      </Button>
    </Box>
  )
}

const day = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium' })
/** Nothing for a project that doesn't say when it was saved. */
const dayOf = ({ updatedAt }: ProjectManifest) => {
  const time = Date.parse(updatedAt)
  return time ? day.format(time) : undefined
}
function Projects({ listing, pick }: { listing: Listing; pick: ((project: ProjectManifest) => void) | null }) {
  if (!listing) return <CircularProgress aria-label="Loading" size={24} sx={{ display: 'block', mx: 'auto', my: 3 }} />
  if ('problem' in listing) return <Typography color="error">{listing.problem}</Typography>
  if (!listing.projects.length)
    return <Typography sx={{ color: 'text.secondary' }}>There are no projects in your Dropbox yet.</Typography>
  return (
    <List dense sx={{ maxHeight: 320, overflowY: 'auto' }}>
      {listing.projects.map((project) => (
        <ListItemButton key={project.slug} disabled={!pick} onClick={() => pick?.(project)}>
          <ListItemIcon sx={{ minWidth: 36 }}>
            <FolderOutlined />
          </ListItemIcon>
          <ListItemText primary={project.name} secondary={dayOf(project)} />
        </ListItemButton>
      ))}
    </List>
  )
}

interface DropboxDialogProps {
  mode: 'open' | 'save'
  /** A project to open; to save, the folder that takes the copy. */
  onSelect: (entry: { name: string }) => void
  onClose: () => void
}
/** The projects in the user's Dropbox: one to open, or those beside which the open one is saved. */
export function DropboxDialog({ mode, onSelect, onClose }: DropboxDialogProps) {
  const [isConnected, setConnected] = useState(isDropboxConnected)
  const listing = useDropboxProjects(isConnected)
  const name = useEditorStore((state) => state.currentProjectName)
  const projects = listing && 'projects' in listing ? listing.projects : null
  const save = async () => {
    const isThere = projects!.some((project) => project.name === name)
    const body = `"${name}" is in your Dropbox already. Its files there are replaced by those of the open project.`
    if (!isThere || (await confirmService.confirm({ title: 'Replace the project?', body, confirmLabel: 'Replace' })))
      onSelect({ name: dropboxSettings.rootFolder })
  }
  return (
    <DialogFrame
      title={mode === 'open' ? 'Open from Dropbox' : 'Save to Dropbox'}
      onClose={onClose}
      actions={
        <>
          <QuietButton onClick={onClose}>Cancel</QuietButton>
          {mode === 'save' && (
            <MainButton disabled={!projects} onClick={() => void save()}>
              Save here
            </MainButton>
          )}
        </>
      }
    >
      {isConnected ? (
        <>
          <Typography variant="body2" sx={{ mb: 1, color: 'text.secondary' }}>
            {`${readDropboxAuth()?.account_email ?? 'Dropbox'} · ${dropboxSettings.rootFolder.slice(1)}`}
          </Typography>
          <Projects listing={listing} pick={mode === 'open' ? onSelect : null} />
        </>
      ) : (
        <Connect onConnected={() => setConnected(true)} />
      )}
    </DialogFrame>
  )
}
