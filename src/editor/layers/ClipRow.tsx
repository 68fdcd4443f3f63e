import Pause from '@mui/icons-material/Pause'
import PlayArrow from '@mui/icons-material/PlayArrow'
import VolumeOff from '@mui/icons-material/VolumeOff'
import VolumeUp from '@mui/icons-material/VolumeUp'
import Box from '@mui/material/Box'
import Slider from '@mui/material/Slider'
import { useState } from 'react'
import { describeClipPlaybackReason, playbackModeNames, resolveClipPlaybackMode } from '../../fills/clipPlayback.ts'
import type { Fill, VideoFill } from '../../fills/fill.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { getLayerFills, withLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import { rendererPorts } from '../../renderer/ports.ts'
import { IconToggle } from '../inspector/IconToggle.tsx'

const rates = [0.25, 0.5, 0.75, 1, 1.25, 1.5, 2]

export const findClip = (layer: Layer): Fill | undefined =>
  getLayerFills(layer).find(({ type, video }) => type === 'video' && video && !video.source && !video.liveInput)

function writeClip(
  layerId: string,
  fillId: string,
  change: Partial<VideoFill> & { playbackModeSource?: 'user' },
): void {
  const state = useEditorStore.getState()
  const layer = state.layers.find(({ id }) => id === layerId)
  if (!layer) return
  const fills = getLayerFills(layer).map((fill) =>
    fill.id === fillId ? { ...fill, video: { ...fill.video, ...change } } : fill,
  )
  state.updateLayer(layerId, withLayerFills(layer, fills))
}

const selectLook = {
  minWidth: 0,
  height: 28,
  px: 0.5,
  font: 'inherit',
  color: 'text.primary',
  bgcolor: 'var(--bg-elevated)',
  border: '1px solid var(--border-default)',
  borderRadius: 'var(--radius-sm)',
} as const

function Volume({
  volume,
  onChange,
  onEnd,
}: {
  volume: number
  onChange: (volume: number) => void
  onEnd: () => void
}) {
  const percent = Math.round(volume * 100)
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.5, pl: 1 }}>
      <Slider
        size="small"
        aria-label="Volume"
        value={percent}
        onChange={(_event, value) => onChange(value / 100)}
        onChangeCommitted={onEnd}
      />
      <Box sx={{ width: 36, textAlign: 'right' }}>{percent}%</Box>
    </Box>
  )
}

/** How the clip of a layer plays: heard and seen at once, and kept with the layer. */
export function ClipRow({ layer, fill }: { layer: Layer; fill: Fill }) {
  const { video: player } = rendererPorts
  const [isPlaying, setIsPlaying] = useState(() => player.isFillPlaying(fill.id))
  const { muted = true, volume = 1, playbackRate } = fill.video!
  const pushHistory = () => useEditorStore.getState().pushHistory()
  const write = (change: Parameters<typeof writeClip>[2]) => writeClip(layer.id, fill.id, change)
  const toggle = () => {
    if (player.isFillPlaying(fill.id)) player.pause(fill.id)
    else player.play(fill.id)
    setIsPlaying(player.isFillPlaying(fill.id))
  }
  const setMode = (mode: string) => {
    player.setPlaybackMode(fill.id, mode)
    write({ playbackMode: mode as NonNullable<VideoFill['playbackMode']>, playbackModeSource: 'user' })
    pushHistory()
  }
  const setMuted = () => {
    player.setVolume(fill.id, volume, !muted)
    write({ muted: !muted })
    pushHistory()
  }
  const setVolume = (next: number) => {
    player.setVolume(fill.id, next, false)
    write({ volume: next })
  }
  const setRate = (rate: number) => {
    player.setPlaybackRate(fill.id, rate)
    write({ playbackRate: rate })
    pushHistory()
  }
  return (
    <Box role="group" aria-label="Clip" sx={{ display: 'grid', gap: 0.5 }}>
      <Box sx={{ display: 'grid', gridTemplateColumns: 'auto 1fr auto auto auto', gap: 0.5, alignItems: 'center' }}>
        <IconToggle name={isPlaying ? 'Pause' : 'Play'} onClick={toggle}>
          {isPlaying ? <Pause /> : <PlayArrow />}
        </IconToggle>
        <Box
          component="select"
          aria-label="Playback"
          title={describeClipPlaybackReason(fill.video, layer)}
          value={resolveClipPlaybackMode(fill.video, layer)}
          onChange={({ currentTarget }) => setMode(currentTarget.value)}
          sx={selectLook}
        >
          {Object.entries(playbackModeNames).map(([mode, label]) => (
            <option key={mode} value={mode}>
              {label}
            </option>
          ))}
        </Box>
        <IconToggle name={muted ? 'Unmute' : 'Mute'} onClick={setMuted}>
          {muted ? <VolumeOff /> : <VolumeUp />}
        </IconToggle>
        <span id="clip-speed">Speed:</span>
        <Box
          component="select"
          aria-labelledby="clip-speed"
          value={playbackRate || 1}
          onChange={({ currentTarget }) => setRate(Number(currentTarget.value))}
          sx={selectLook}
        >
          {rates.map((rate) => (
            <option key={rate} value={rate}>{`${rate}x`}</option>
          ))}
        </Box>
      </Box>
      {!muted && <Volume volume={volume} onChange={setVolume} onEnd={pushHistory} />}
    </Box>
  )
}
