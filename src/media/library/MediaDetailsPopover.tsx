import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Checkbox from '@mui/material/Checkbox'
import Divider from '@mui/material/Divider'
import FormControlLabel from '@mui/material/FormControlLabel'
import Popover from '@mui/material/Popover'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import Typography from '@mui/material/Typography'
import { Fragment, useCallback, useState } from 'react'
import { isSlideOwnVideo, resolveClipPlaybackMode } from '../../fills/clipPlayback.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { AssetService } from '../../services/projectFolder/assets/AssetService.ts'
import type { AssetDropDefaults } from '../../services/projectFolder/assets/assetRecords.ts'
import type { MediaDragItem } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { formatSize, formatLength } from '../../services/app/amountTexts.ts'
import { useAnswer } from '../useAnswer.ts'
import { loadMediaDetails, type MediaDetails } from './mediaDetails.ts'

const rows = {
  display: 'grid',
  gridTemplateColumns: '92px 1fr',
  gap: 0.5,
  alignItems: 'center',
  m: 0,
  typography: 'body2',
}
const fitted = { width: '100%', height: '100%', objectFit: 'contain' } as const

function Facts({ isVideo, details }: { isVideo: boolean; details: MediaDetails | undefined }) {
  const { dimensions, duration, fileSize, codec, hasAudio, diskPath } = details ?? {}
  const facts = {
    Type: isVideo ? 'Video' : 'Image',
    Dimensions: dimensions ? `${dimensions.width} × ${dimensions.height}` : details ? 'Unknown' : '…',
    Duration: isVideo && duration && formatLength(duration),
    'File size': fileSize && formatSize(fileSize),
    Codec: codec,
    Audio: hasAudio !== undefined && (hasAudio ? 'Has sound' : 'Silent'),
    Where: details && (diskPath ? 'In this project' : 'Not in this project'),
  }
  return (
    <Box component="dl" sx={rows}>
      {Object.entries(facts)
        .filter(([, value]) => value)
        .map(([name, value]) => (
          <Fragment key={name}>
            <Box component="dt" sx={{ color: 'text.secondary' }}>
              {name}
            </Box>
            <dd style={{ margin: 0 }}>{value}</dd>
          </Fragment>
        ))}
    </Box>
  )
}

interface ChoiceProps {
  name: string
  value: string
  labels: Record<string, string>
  onChange: (value: string) => void
}
const Choice = ({ name, value, labels, onChange }: ChoiceProps) => (
  <>
    <Box sx={{ color: 'text.secondary' }}>{name}</Box>
    <ToggleButtonGroup
      exclusive
      fullWidth
      size="small"
      aria-label={name}
      value={value}
      onChange={(_event, next: string | null) => next && onChange(next)}
    >
      {Object.entries(labels).map(([key, label]) => (
        <ToggleButton key={key} value={key} sx={{ py: 0.25, textTransform: 'none' }}>
          {label}
        </ToggleButton>
      ))}
    </ToggleButtonGroup>
  </>
)

interface DropsAsProps {
  isVideo: boolean
  details: MediaDetails
  store: (change: AssetDropDefaults) => Promise<void>
}
function DropsAs({ isVideo, details, store }: DropsAsProps) {
  const [defaults, setDefaults] = useState(details.dropDefaults ?? {})
  const { fit = 'cover', muted = !isSlideOwnVideo(details), volume = 1 } = defaults
  const change = (next: AssetDropDefaults) => {
    setDefaults({ ...defaults, ...next })
    store(next).catch(() => toastService.error('That setting could not be saved.'))
  }
  return (
    <Box role="group" aria-label="Drops as" sx={rows}>
      <Typography variant="subtitle2" sx={{ gridColumn: '1 / -1' }}>
        Drops as
      </Typography>
      <Choice
        name="Scaling"
        value={fit}
        labels={{ cover: 'Fill', contain: 'Fit' }}
        onChange={(next) => change({ fit: next })}
      />
      {isVideo && (
        <>
          <Choice
            name="Playback"
            value={resolveClipPlaybackMode(defaults, undefined, details)}
            labels={{ loop: 'Loop', once: 'Once' }}
            onChange={(playbackMode) => change({ playbackMode })}
          />
          <FormControlLabel
            label="Muted"
            control={<Checkbox size="small" checked={muted} sx={{ py: 0.25 }} />}
            onChange={(_event, isOn) => change(isOn ? { muted: true } : { muted: false, volume })}
            slotProps={{ typography: { variant: 'body2' } }}
            sx={{ gridColumn: 2 }}
          />
        </>
      )}
    </Box>
  )
}

function OnDisk({ path }: { path: string }) {
  const host = globalThis.desktopAPI!
  const reveal = () => host.showItemInFolder(path)
  const open = async () => (await host.openPath(path).catch(String)) && reveal()
  return (
    <Box>
      <Typography variant="caption" component="p" color="text.secondary" sx={{ overflowWrap: 'anywhere' }}>
        {path}
      </Typography>
      <Button size="small" onClick={() => void reveal()}>
        Reveal in Finder
      </Button>
      <Button size="small" onClick={() => void open()}>
        Open
      </Button>
    </Box>
  )
}

interface Props {
  anchorPosition: { top: number; left: number }
  dragRef: MediaDragItem
  assetService: AssetService | null
  onClose: () => void
}
/** What a picture or clip is, and how it lands on a slide. */
export function MediaDetailsPopover({ anchorPosition, dragRef, assetService, onClose }: Props) {
  const details = useAnswer(useCallback(() => loadMediaDetails(dragRef, assetService), [dragRef, assetService]))
  const isVideo = dragRef.kind === 'video'
  const name = details?.name || dragRef.name || 'Untitled'
  const store = (change: AssetDropDefaults) => assetService!.updateAssetDropDefaults(dragRef.assetHash!, change)
  return (
    <Popover
      open
      // Placed anew once it has its full height.
      key={details ? 'read' : 'reading'}
      transitionDuration={0}
      anchorReference="anchorPosition"
      anchorPosition={anchorPosition}
      onClose={onClose}
      slotProps={{ paper: { role: 'dialog', 'aria-label': name, sx: { width: 320 } } }}
    >
      <Box
        sx={{
          height: 180,
          display: 'grid',
          placeItems: 'center',
          gridTemplateRows: '100%',
          bgcolor: '#000',
          color: '#aaa',
        }}
      >
        {details?.url && isVideo && <video src={details.url} autoPlay muted loop playsInline style={fitted} />}
        {details?.url && !isVideo && <img src={details.url} alt="" style={fitted} />}
        {details && !details.url && 'No preview'}
      </Box>
      <Box sx={{ display: 'grid', gap: 1, p: 1.5 }}>
        <Typography sx={{ fontWeight: 600, overflowWrap: 'anywhere' }}>{name}</Typography>
        <Facts isVideo={isVideo} details={details} />
        {details?.dropDefaults && <Divider />}
        {details?.dropDefaults && <DropsAs isVideo={isVideo} details={details} store={store} />}
        {details?.diskPath && <OnDisk path={details.diskPath} />}
      </Box>
    </Popover>
  )
}
