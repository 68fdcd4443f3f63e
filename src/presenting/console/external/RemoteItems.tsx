import Box from '@mui/material/Box'
import List from '@mui/material/List'
import ListItemButton from '@mui/material/ListItemButton'
import MenuItem from '@mui/material/MenuItem'
import Select from '@mui/material/Select'
import { useEffect, useState } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { presentationSystemApi as api } from '../../../services/presentationSystems/presentationSystemApi.ts'
import type { PlaylistNode, RemotePlaylistItem } from '../../../services/presentationSystems/records.ts'
import { listProPresenterLibraryPresentations } from '../../../services/proPresenter/network/libraries.ts'
import { caption } from '../screens/controls.tsx'
import { backendAt, programNameOf } from '../tools/showTools.ts'
import { useRemoteShow } from './remoteShow.ts'

/** Null when it can't be read. */
function useList<Entry>(read: (type: string, of: string) => Promise<Entry[]>, type: string, of = '') {
  const [list, setList] = useState<Entry[] | null>([])
  useEffect(() => {
    let isShown = true
    void read(type, of)
      .catch(() => null)
      .then((entries) => isShown && setList(entries))
    return () => void (isShown = false)
  }, [read, type, of])
  return list
}

const leavesOf = (nodes: PlaylistNode[]): PlaylistNode[] =>
  nodes.flatMap((node) => (node.children.length ? leavesOf(node.children) : node))
const readPlaylists = async (type: string) => leavesOf(await api.getPlaylists(...backendAt(type)))

async function readItems(type: string, source: string): Promise<RemotePlaylistItem[]> {
  const [, kind, id] = /^(playlist|library):(.*)$/.exec(source) ?? []
  const [, host, port] = backendAt(type)
  if (!id) return []
  if (kind === 'playlist') return (await api.getPlaylistItems(type, host, port, id)).filter((item) => !item.isHidden)
  return (await listProPresenterLibraryPresentations(host, port))
    .filter(({ libraryId }) => libraryId === id)
    .map(({ uuid, name }) => ({ id: uuid, name, presentationUuid: uuid }))
}

/** The playlists and libraries of the other program. Choosing an item shows its slides and fires nothing. */
export function RemoteItems({ type }: { type: string }) {
  const source = useRemoteShow((state) => state.source)
  const shownId = useRemoteShow((state) => state.ctrlActivePresentation?.id)
  const libraries = useEditorStore((state) => state.ppLibraries)
  const playlists = useList(readPlaylists, type)
  const items = useList(readItems, type, source)
  const sources = new Map<string, string>([
    ...(playlists ?? []).map(({ id, name }) => [`playlist:${id}`, name || 'Playlist'] as const),
    ...(type === 'freeshow' ? [] : libraries).map(({ id, name }) => [`library:${id}`, `${name} (library)`] as const),
  ])
  return (
    <>
      <Select
        size="small"
        displayEmpty
        value={sources.has(source) ? source : ''}
        renderValue={(value) => sources.get(value) ?? 'Select a source...'}
        onChange={({ target }) => useRemoteShow.setState({ source: target.value })}
        inputProps={{ 'aria-label': 'Source' }}
        sx={{ m: 1 }}
      >
        {Array.from(sources, ([value, name]) => (
          <MenuItem key={value} value={value}>
            {name}
          </MenuItem>
        ))}
      </Select>
      {!(playlists && items) && <Box sx={{ ...caption, px: 1.5 }}>{`${programNameOf(type)} did not answer.`}</Box>}
      <List dense disablePadding sx={{ px: 0.5, overflowY: 'auto' }}>
        {items?.map(({ name, presentationUuid: id }, at) =>
          id ? (
            <ListItemButton
              key={at}
              selected={id === shownId}
              onClick={() => useRemoteShow.setState({ ctrlActivePresentation: { id, name } })}
              sx={{ px: 1, fontSize: 14, borderRadius: 'var(--radius-md)', overflowWrap: 'anywhere' }}
            >
              {name}
            </ListItemButton>
          ) : (
            <Box key={at} sx={{ ...caption, px: 1, pt: 1 }}>
              {name}
            </Box>
          ),
        )}
      </List>
    </>
  )
}
