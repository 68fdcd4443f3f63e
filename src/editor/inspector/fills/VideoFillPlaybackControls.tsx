import Pause from '@mui/icons-material/Pause'
import PlayArrow from '@mui/icons-material/PlayArrow'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useEffect, useState } from 'react'
import { showsVideoOnPhones } from '../../../fills/clipPlayback.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { rendererPorts } from '../../../renderer/ports.ts'
import { IconToggle } from '../../../ui/fields/IconToggle.tsx'
import { InspectorCheckbox } from '../../../ui/fields/InspectorCheckbox.tsx'
import { clipWriter, ModeField, SoundFields, SpeedField } from '../clip/clipFields.tsx'
import type { FillEditorProps } from './fillStack.ts'

/** A clip also stops by itself, at its end. */
const lookEveryMs = 250

function PlayButton({ fillId }: { fillId: string }) {
  const { video: player } = rendererPorts
  const [isPlaying, setIsPlaying] = useState(() => player.isFillPlaying(fillId))
  useEffect(() => {
    const timer = setInterval(() => setIsPlaying(player.isFillPlaying(fillId)), lookEveryMs)
    return () => clearInterval(timer)
  }, [player, fillId])
  const toggle = () => {
    if (player.isFillPlaying(fillId)) player.pause(fillId)
    else player.play(fillId)
    setIsPlaying(player.isFillPlaying(fillId))
  }
  return (
    <IconToggle name={isPlaying ? 'Pause' : 'Play'} onClick={toggle}>
      {isPlaying ? <Pause /> : <PlayArrow />}
    </IconToggle>
  )
}

/** How the clip of a fill plays: heard and seen at once, and kept with the layer. */
export function VideoFillPlaybackControls(props: FillEditorProps) {
  const { fill, layer } = props
  const edit = () => useEditorStore.getState().openTrimModal({ layerId: layer!.id, fillId: fill.id })
  return (
    <>
      <Box sx={{ display: 'grid', gridTemplateColumns: 'auto minmax(0, 4fr) minmax(0, 5fr)', gap: 0.5 }}>
        <PlayButton fillId={fill.id} />
        <ModeField {...props} showsLabel={false} />
        <SpeedField {...props} />
      </Box>
      <SoundFields {...props} />
      <InspectorCheckbox
        label="Show on phones"
        checked={showsVideoOnPhones(fill.video)}
        onChange={(showOnPhones) => clipWriter(props)({ showOnPhones })}
      />
      {layer && (
        <Button size="small" variant="outlined" aria-label="Edit clip…" title="Open the clip inspector" onClick={edit}>
          Edit clip…
        </Button>
      )}
    </>
  )
}
