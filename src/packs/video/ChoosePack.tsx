import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Divider from '@mui/material/Divider'
import List from '@mui/material/List'
import ListItemButton from '@mui/material/ListItemButton'
import ListItemText from '@mui/material/ListItemText'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState, type SubmitEvent } from 'react'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { useLibraryProjects } from '../../services/projectFolder/library/useLibraryProjects.ts'
import { createWorkspaceProject, initLibraryFolder } from '../../services/projectFolder/project/libraryFolderService.ts'
import { openPack, runStep } from './publisherActions.ts'
import { usePublisher } from './publisherState.ts'

async function createPack(name: string) {
  const root = await getWorkspaceRoot()
  await initLibraryFolder(root)
  return openPack(await createWorkspaceProject(root, name, { pack: true }))
}

export function ChoosePack() {
  const [name, setName] = useState('')
  const work = usePublisher((state) => state.work)
  const packProjects = useLibraryProjects().projects.filter(({ pack }) => pack)
  const create = (event: SubmitEvent) => {
    event.preventDefault()
    void runStep('Creating…', () => createPack(name.trim()))
  }
  return (
    <>
      <Typography variant="subtitle1" component="h3">
        Create a new pack
      </Typography>
      <Box component="form" onSubmit={create} sx={{ display: 'flex', gap: 1, mt: -1 }}>
        <TextField
          autoFocus
          fullWidth
          placeholder="Pack name"
          value={name}
          onChange={(event) => setName(event.target.value)}
          slotProps={{ htmlInput: { 'aria-label': 'Pack name' } }}
        />
        <Button type="submit" variant="contained" disabled={!name.trim() || work !== null} sx={{ flexShrink: 0 }}>
          {work?.text === 'Creating…' ? work.text : 'Create'}
        </Button>
      </Box>
      <Divider sx={{ color: 'text.secondary' }}>OR</Divider>
      <Typography variant="subtitle1" component="h3">
        Open existing pack
      </Typography>
      <List dense disablePadding component="div" sx={{ mt: -1, maxHeight: 200, overflowY: 'auto' }}>
        {packProjects.map((pack) => (
          <ListItemButton
            key={pack.path}
            disabled={work !== null}
            onClick={() => void runStep('Opening…', () => openPack(pack.path))}
          >
            <ListItemText primary={pack.name} secondary={pack.path} slotProps={{ secondary: { noWrap: true } }} />
          </ListItemButton>
        ))}
        {!packProjects.length && (
          <ListItemButton disabled>
            <ListItemText primary="No existing packs yet" secondary="Create one above" />
          </ListItemButton>
        )}
      </List>
    </>
  )
}
