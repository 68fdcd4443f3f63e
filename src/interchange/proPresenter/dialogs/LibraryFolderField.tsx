import FolderOpenOutlined from '@mui/icons-material/FolderOpenOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { useEffect } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { pickFolder } from '../../../services/app/pickFolder.ts'
import { lastSegment } from '../../../services/projectFolder/library/folderPaths.ts'

const { getState } = useEditorStore

async function chooseFolder(): Promise<void> {
  const folder = await pickFolder({ title: 'Choose ProPresenter Library', from: getState().ppLibraryPath })
  if (folder) getState().setPPLibraryPath(folder)
}

/** The library that presentations are saved into: one that was found on this computer, or any folder. */
export function LibraryFolderField() {
  const chosen = useEditorStore((state) => state.ppLibraryPath)
  const detected = useEditorStore((state) => state.ppDetectedLibraries)
  useEffect(() => {
    void getState().detectPPLibraries()
    void getState().resolvePPLibraryPath()
  }, [])
  const paths = new Set([...detected.map(({ path }) => path), ...(chosen ? [chosen] : [])])
  return (
    <Box sx={{ display: 'flex', alignItems: 'flex-start', gap: 1 }}>
      <TextField
        select
        fullWidth
        size="small"
        label="Library"
        value={chosen ?? ''}
        disabled={!paths.size}
        helperText={chosen ?? 'No library was found on this computer.'}
        onChange={({ target }) => getState().setPPLibraryPath(target.value)}
        sx={{ minWidth: 0, overflowWrap: 'anywhere' }}
      >
        {Array.from(paths, (path) => (
          <MenuItem key={path} value={path}>
            {lastSegment(path)}
          </MenuItem>
        ))}
      </TextField>
      <Button startIcon={<FolderOpenOutlined />} onClick={() => void chooseFolder()} sx={{ flex: 'none' }}>
        Choose…
      </Button>
    </Box>
  )
}
