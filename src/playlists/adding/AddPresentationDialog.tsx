import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import TextField from '@mui/material/TextField'
import { useRef, useState, type KeyboardEvent } from 'react'
import type { PlaylistRef, PlaylistType } from '../../services/playlists/records.ts'
import type { LibraryFileEntry } from '../../services/projectFolder/library/libraryEntries.ts'
import { Waiting } from '../parts.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { QuietButton } from '../../ui/dialogs/buttons.tsx'
import { useIsShown } from '../../ui/dialogs/useIsShown.ts'
import { LibraryList, ProPresenterList } from './PickerLists.tsx'
import { refOfFile } from './refOfFile.ts'

interface Props {
  playlistType: PlaylistType | undefined
  title?: string
  initialSearch?: string
  /** Closing is the caller's. */
  onPick: (ref: PlaylistRef, name: string) => void
  onCancel: () => void
}

/** The arrows go through the rows, and Enter in the search takes the first. */
function useListKeys() {
  const list = useRef<HTMLDivElement>(null)
  const onKeyDown = (event: KeyboardEvent) => {
    const rows = Array.from(list.current?.querySelectorAll<HTMLElement>('[role=button]') ?? [])
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) rows[Math.max(0, rows.indexOf(event.target as HTMLElement) + step)]?.focus()
    else if (event.key === 'Enter' && event.target instanceof HTMLInputElement) rows[0]?.click()
    else return
    event.preventDefault()
  }
  return { list, onKeyDown }
}

/** Mount it anew for each pick. */
export function AddPresentationDialog(props: Props) {
  const { playlistType, title = 'Add Presentation', initialSearch = '', onPick, onCancel } = props
  const [tab, setTab] = useState(playlistType === 'propresenter' ? 'pp' : 'hesk')
  const [search, setSearch] = useState(initialSearch)
  const [isBusy, setBusy] = useState(false)
  const { list, onKeyDown } = useListKeys()
  const isShown = useIsShown()
  const pickFile = async (file: LibraryFileEntry) => {
    setBusy(true)
    const ref = await refOfFile(file, playlistType)
    setBusy(false)
    // Saving it to ProPresenter takes a while.
    if (ref && isShown()) onPick(ref, file.name)
  }
  return (
    <DialogFrame
      title={title}
      top={
        <>
          <Tabs value={tab} onChange={(_event, next: string) => setTab(next)} variant="fullWidth">
            <Tab value="hesk" label="Hesk" />
            <Tab value="pp" label="PP" />
          </Tabs>
          <TextField
            autoFocus
            placeholder="Search presentations…"
            value={search}
            onChange={({ target }) => setSearch(target.value)}
            slotProps={{ htmlInput: { 'aria-label': 'Search presentations' } }}
          />
        </>
      }
      onClose={onCancel}
      onKeyDown={onKeyDown}
      maxWidth="sm"
      contentSx={{ height: 340, py: 0 }}
      actions={<QuietButton onClick={onCancel}>Cancel</QuietButton>}
    >
      <div ref={list}>
        {isBusy && <Waiting />}
        {!isBusy && tab === 'hesk' && <LibraryList search={search.trim()} onPick={(file) => void pickFile(file)} />}
        {!isBusy && tab === 'pp' && <ProPresenterList search={search.trim()} onRowClick={onPick} />}
      </div>
    </DialogFrame>
  )
}
