import CloudOutlined from '@mui/icons-material/CloudOutlined'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import { useState } from 'react'
import { counted } from '../../services/app/amountTexts.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { CloudItem } from '../../services/google/googleDriveProvider.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import { isDropboxOffered } from '../../services/projectFolder/storage/dropbox/dropboxSettings.ts'
import { CloudPicker } from '../cloud/CloudPicker.tsx'
import { downloadCloudMedia, isCloudMedia, type CloudSourceId } from '../cloud/cloudSources.ts'

export interface CloudMedia {
  medias: PlaceableMedia[]
  isDownloading: boolean
}
interface Props extends CloudMedia {
  disabled: boolean
  onChange: (media: CloudMedia) => void
}

export default function CloudMediaButton({ medias, isDownloading, disabled, onChange }: Props) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [source, setSource] = useState<CloudSourceId | null>(null)
  const browse = (chosen: CloudSourceId) => () => {
    setAnchor(null)
    setSource(chosen)
  }
  const download = async (from: CloudSourceId, items: CloudItem[]) => {
    setSource(null)
    onChange({ medias, isDownloading: true })
    const { medias: arrived, failed } = await downloadCloudMedia(from, items)
    if (!arrived.length) toastService.error('Could not download the selected files.')
    else if (failed.length)
      toastService.error(`Downloaded ${arrived.length} of ${items.length} — failed: ${failed.join(', ')}`)
    onChange({ medias: arrived.length ? arrived : medias, isDownloading: false })
  }
  const arrivedText = medias.length > 0 && `${counted(medias.length, 'file')} from the cloud`
  return (
    <>
      <Button
        variant="outlined"
        disabled={disabled || isDownloading}
        startIcon={isDownloading ? <CircularProgress size={14} color="inherit" /> : <CloudOutlined />}
        onClick={(event) => setAnchor(event.currentTarget)}
      >
        {isDownloading ? 'Downloading…' : arrivedText || 'Choose from Dropbox / Google Drive…'}
      </Button>
      <Menu open={anchor !== null} anchorEl={anchor} onClose={() => setAnchor(null)}>
        <MenuItem disabled={!isDropboxOffered()} onClick={browse('dropbox')}>
          From Dropbox
        </MenuItem>
        <MenuItem onClick={browse('google-drive')}>From Google Drive</MenuItem>
      </Menu>
      {source && (
        <CloudPicker
          isMultiple
          source={source}
          title="Choose images or video"
          accepts={isCloudMedia}
          onSelect={(items) => void download(source, items)}
          onClose={() => setSource(null)}
        />
      )}
    </>
  )
}
