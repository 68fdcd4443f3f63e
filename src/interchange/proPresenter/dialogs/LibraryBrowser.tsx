import LocalLibraryOutlined from '@mui/icons-material/LocalLibraryOutlined'
import PaletteOutlined from '@mui/icons-material/PaletteOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import CircularProgress from '@mui/material/CircularProgress'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { openSettings } from '../../../ui/requests/panelRequests.ts'
import { Choice } from '../../../ui/fields/Choice.tsx'
import { ExportDialogFrame } from '../../../exports/dialogs/index.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Address } from '../../../services/presentationSystems/records.ts'
import {
  listProPresenterEntries,
  matchingEntries,
  pathOfEntry,
  type ProPresenterEntry,
} from '../../../services/proPresenter/libraryEntries.ts'
import { openProPresenterFileForEditing } from '../openForEditing.ts'
import { ProPresenterPresentationThumbnail } from '../ProPresenterPicture.tsx'
import { useConnectedAddress } from './useConnectedAddress.ts'

const { getState } = useEditorStore
const close = () => getState().closePPLibraryBrowser()
/** A library can hold thousands; the search finds the rest. */
const shownAtMost = 200
const views = [
  { value: 'grid', label: 'Tiles' },
  { value: 'list', label: 'List' },
] as const

async function open(entry: ProPresenterEntry, address: Address | null): Promise<void> {
  getState().setPPImporting(true)
  if (await openProPresenterFileForEditing({ path: await pathOfEntry(entry, address), name: entry.name })) close()
}

function useEntries(address: Address | null) {
  const [listed, setListed] = useState<ProPresenterEntry[] | null>(null)
  useEffect(() => {
    let isWanted = true
    void listProPresenterEntries(address).then((entries) => isWanted && setListed(entries))
    return () => void (isWanted = false)
  }, [address])
  return listed
}

function Tile({
  entry,
  address,
  hasPicture,
}: {
  entry: ProPresenterEntry
  address: Address | null
  hasPicture: boolean
}) {
  const { uuid = '', name, libraryName } = entry
  const cachedUrl = useEditorStore((state) => state.ppThumbnailCache.get(uuid))
  return (
    <ButtonBase focusRipple aria-label={name} onClick={() => void open(entry, address)} sx={tileLook}>
      {hasPicture && address && (
        <ProPresenterPresentationThumbnail
          {...address}
          presentationId={uuid}
          cachedUrl={cachedUrl}
          onLoaded={(id, url) => getState().cachePPThumbnail(id, url)}
        />
      )}
      <Box
        component="span"
        sx={{
          display: hasPicture ? 'block' : 'flex',
          justifyContent: 'space-between',
          alignItems: 'baseline',
          gap: 2,
          px: 1.25,
          py: 0.875,
        }}
      >
        <Typography component="span" noWrap title={name} sx={{ display: 'block' }}>
          {name}
        </Typography>
        <Typography component="span" variant="body2" noWrap sx={{ display: 'block', color: 'text.secondary' }}>
          {libraryName}
        </Typography>
      </Box>
    </ButtonBase>
  )
}
const tileLook = {
  display: 'block',
  minWidth: 0,
  textAlign: 'left',
  bgcolor: 'var(--bg-elevated)',
  border: '1px solid var(--border-default)',
  borderRadius: 'var(--radius-md)',
  '&:hover, &.Mui-focusVisible': { borderColor: 'primary.main' },
}
const Remark = ({ children }: { children: string }) => (
  <Typography role="status" sx={{ gridColumn: '1 / -1', py: 4, color: 'text.secondary', textAlign: 'center' }}>
    {children}
  </Typography>
)

function Entries({ address, query, hasPictures }: { address: Address | null; query: string; hasPictures: boolean }) {
  const entries = useEntries(address)
  const found = matchingEntries(entries ?? [], query)
  const columns = hasPictures ? 'repeat(auto-fill, minmax(160px, 1fr))' : 'minmax(0, 1fr)'
  return (
    <Box
      sx={{
        display: 'grid',
        gridTemplateColumns: columns,
        alignContent: 'start',
        gap: hasPictures ? 1.5 : 0.5,
        height: 'min(460px, 100vh - 270px)',
        overflowY: 'auto',
      }}
    >
      {!entries && <CircularProgress size={24} aria-label="Loading" sx={{ gridColumn: '1 / -1', mx: 'auto', mt: 4 }} />}
      {found.slice(0, shownAtMost).map((entry) => (
        <Tile
          key={entry.path ?? `${entry.libraryId}:${entry.uuid}`}
          entry={entry}
          address={address}
          hasPicture={hasPictures}
        />
      ))}
      {found.length > shownAtMost && <Remark>{`${found.length - shownAtMost} more. Search to find them.`}</Remark>}
      {entries?.length === 0 && <Remark>No presentations found in any ProPresenter library.</Remark>}
      {!!entries?.length && !found.length && <Remark>No ProPresenter presentations match your search.</Remark>}
    </Box>
  )
}

const Actions = ({ isConnected }: { isConnected: boolean }) => (
  <>
    <Typography variant="body2" sx={{ flex: 1, color: 'text.secondary' }}>
      {isConnected
        ? 'Choose a presentation to edit it here.'
        : 'Not connected: these are the libraries on this computer.'}
    </Typography>
    {isConnected ? (
      <Button startIcon={<PaletteOutlined />} onClick={() => getState().openPPThemeBrowser()}>
        Themes
      </Button>
    ) : (
      <Button onClick={() => openSettings('connections')}>Connect…</Button>
    )}
  </>
)

/** The presentations of ProPresenter's libraries; one that is chosen opens in the editor. */
export function LibraryBrowser() {
  const address = useConnectedAddress()
  const query = useEditorStore((state) => state.ppBrowserSearchQuery)
  const view = useEditorStore((state) => state.ppBrowserView)
  const isImporting = useEditorStore((state) => state.ppImporting)
  return (
    <ExportDialogFrame
      title="ProPresenter Library"
      Icon={LocalLibraryOutlined}
      maxWidth="md"
      isBusy={isImporting}
      onClose={close}
      actions={<Actions isConnected={address !== null} />}
    >
      <Box sx={{ display: 'grid', gridTemplateColumns: address ? '1fr 160px' : '1fr', gap: 1.5 }}>
        <TextField
          autoFocus
          size="small"
          placeholder="Search presentations…"
          value={query}
          onChange={({ target }) => getState().setPPBrowserSearchQuery(target.value)}
          slotProps={{ htmlInput: { 'aria-label': 'Search presentations' } }}
        />
        {address && (
          <Choice label="View" value={view} options={views} onChange={(next) => getState().setPPBrowserView(next)} />
        )}
      </Box>
      <Entries address={address} query={query} hasPictures={address !== null && view === 'grid'} />
    </ExportDialogFrame>
  )
}
