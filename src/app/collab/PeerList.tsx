import Box from '@mui/material/Box'
import List from '@mui/material/List'
import ListItem from '@mui/material/ListItem'
import ListItemText from '@mui/material/ListItemText'
import Typography from '@mui/material/Typography'
import { useSyncExternalStore } from 'react'
import { collabPeers, type CollabPeer } from '../../hooks/collabSession/presence.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { editorModeLabels, shortPeerId } from './collabLabels.ts'

function Peer({ peer }: { peer: CollabPeer }) {
  const { activeContext, color, clientId } = peer
  const fileName = useEditorStore((state) => state.files.find((file) => file.id === activeContext?.fileId)?.name)
  const mode = activeContext && (editorModeLabels[activeContext.editorMode] ?? activeContext.editorMode)
  return (
    <ListItem disableGutters dense>
      <Box aria-hidden sx={{ width: 10, height: 10, borderRadius: '50%', bgcolor: color, mr: 1.5 }} />
      <ListItemText
        primary={`Peer ${shortPeerId(String(clientId))}`}
        secondary={[mode, fileName].filter(Boolean).join(' · ')}
      />
    </ListItem>
  )
}

export function PeerList() {
  const peers = useSyncExternalStore(collabPeers.subscribe, collabPeers.get)
  if (!peers.length)
    return (
      <Typography variant="body2" color="text.secondary">
        Nobody else is here yet.
      </Typography>
    )
  return (
    <List dense disablePadding aria-label="In this session">
      {peers.map((peer) => (
        <Peer key={peer.clientId} peer={peer} />
      ))}
    </List>
  )
}
