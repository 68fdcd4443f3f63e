import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useEffect } from 'react'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { ExternalSlideGrid } from '../../external/ExternalSlideGrid.tsx'
import { followRemoteStatus, useRemoteShow } from '../../external/remoteShow.ts'
import { useRemoteDeck } from '../../external/useRemoteDeck.ts'
import { caption, centred } from '../controls.tsx'

interface Props {
  itemId: string
  ppRef: { uuid: string; label: string }
}
const type = 'propresenter'

function Slides({ itemId, ppRef: { uuid: id, label: name } }: Props) {
  const deck = useRemoteDeck(type, id)
  useEffect(() => followRemoteStatus(type), [])
  const onAir = useRemoteShow((state) => state.onAir)
  const onFired = () => useEditorStore.setState({ ovcActiveItemId: itemId })
  return <ExternalSlideGrid presentation={{ id, name }} {...{ type, deck, onAir, onFired }} />
}

/** A presentation whose file is not on this computer, as ProPresenter pictures it. */
export function ProPresenterItemGrid(props: Props) {
  const isConnected = useEditorStore((state) => state.ppStatus === 'connected')
  if (isConnected) return <Slides {...props} />
  return (
    <Box data-testid="ovc-pp-item-disconnected" sx={{ ...centred, gap: 1 }}>
      Connect ProPresenter to load this deck
      <Box sx={caption}>{props.ppRef.label}</Box>
      <Button variant="outlined" onClick={() => void useEditorStore.getState().discoverAndConnect()}>
        Connect
      </Button>
    </Box>
  )
}
