import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import { useEffect, useState } from 'react'
import { pickFolder } from '../../services/app/pickFolder.ts'
import { getRecordingsFolder, setRecordingsFolder } from '../recording/recordingsFolder.ts'
import { Card, Row } from './parts.tsx'

interface Places {
  downloads: string
  /** Of the program in a folder that another computer gets by itself. */
  synced: string | null
}
function usePlaces(): Places {
  const [places, setPlaces] = useState<Places>({ downloads: 'Downloads', synced: null })
  useEffect(() => {
    const api = globalThis.desktopAPI
    api?.getDownloadsDir().then(
      (downloads) => setPlaces((known) => ({ ...known, downloads })),
      () => {},
    )
    api?.recording.detectDropboxFolder().then(
      (folder) => folder && setPlaces((known) => ({ ...known, synced: `${folder}/recordings` })),
      () => {},
    )
  }, [])
  return places
}

export function RecordingsFolderCard() {
  const [folder, setFolder] = useState(getRecordingsFolder)
  const [isChoosing, setChoosing] = useState(false)
  const { downloads, synced } = usePlaces()
  const keep = (next: string | null) => {
    setRecordingsFolder(next)
    setFolder(next)
  }
  const choose = async () => {
    setChoosing(true)
    const picked = await pickFolder({ from: folder }).catch(() => null)
    setChoosing(false)
    if (picked) keep(picked)
  }
  return (
    <Card>
      <Row
        title="Save recordings to"
        text={
          <>
            Where the session recorder saves its zip when you stop recording. Point it at a folder that syncs on its own
            (Dropbox, iCloud) and the recording shows up on another machine without you moving it.
            <div>
              <b>{folder ?? downloads}</b>
            </div>
          </>
        }
      >
        {folder && (
          <Button color="inherit" onClick={() => keep(null)}>
            Reset
          </Button>
        )}
        <Button
          variant="outlined"
          disabled={isChoosing}
          startIcon={isChoosing && <CircularProgress size={14} color="inherit" />}
          onClick={() => void choose()}
        >
          {isChoosing ? 'Choosing…' : 'Change…'}
        </Button>
      </Row>
      {synced && synced !== folder && (
        <Button size="small" onClick={() => keep(synced)} sx={{ mt: 1 }}>
          Use Dropbox · syncs to your other Mac
        </Button>
      )}
    </Card>
  )
}
