import ImageOutlined from '@mui/icons-material/ImageOutlined'
import InsertDriveFileOutlined from '@mui/icons-material/InsertDriveFileOutlined'
import MovieOutlined from '@mui/icons-material/MovieOutlined'
import Button from '@mui/material/Button'
import { useCallback, type MouseEvent } from 'react'
import type { AssetService } from '../../services/projectFolder/assets/AssetService.ts'
import { formatSize } from '../../services/app/amountTexts.ts'
import { folderThumbnail } from '../library/folderThumbnails.ts'
import { Mark, Picture } from '../parts.tsx'
import { useAnswerWhenSeen } from '../useAnswer.ts'
import { useRenditionProgress } from '../useRenditionProgress.ts'
import { Card, cardButton } from './Card.tsx'
import { contentUrl, type ContentItem } from './contentItems.ts'

const types = {
  asset: { label: 'Asset', Icon: ImageOutlined },
  motion: { label: 'Video', Icon: MovieOutlined },
  export: { label: 'Export', Icon: InsertDriveFileOutlined },
}

export async function contentThumbnail(item: ContentItem, assets: AssetService): Promise<string | null> {
  const { source, type, meta } = item
  const stored = source.kind === 'asset' ? await assets.getAssetThumbnailUrl(source.assetHash) : null
  const url = stored ? null : await contentUrl(item, assets.getFolderPath())
  return url ? folderThumbnail(url, type === 'motion' ? 'video' : 'image', meta.fileSize ?? 0) : stored
}

function describe({ resolution, duration, format, fileSize }: ContentItem['meta']): string {
  return [resolution ?? format, duration && `${Math.round(duration)}s`, fileSize && formatSize(fileSize)]
    .filter(Boolean)
    .join(' · ')
}

interface Props {
  item: ContentItem
  assets: AssetService
  isSelected: boolean
  onClick: (event: MouseEvent) => void
  onQuickLook: () => void
}
export function ContentItemCard({ item, assets, isSelected, onClick, onQuickLook }: Props) {
  const { label, Icon } = types[item.type]
  const [thumbnail, place] = useAnswerWhenSeen(useCallback(() => contentThumbnail(item, assets), [item, assets]))
  const percent = useRenditionProgress(item.source.kind === 'asset' ? item.source.assetHash : undefined)
  return (
    <Card
      ref={place}
      name={item.name}
      facts={percent === undefined ? describe(item.meta) : `Preparing for screens… ${Math.round(percent)}%`}
      isSelected={isSelected}
      onClick={onClick}
      onDoubleClick={onQuickLook}
      picture={
        <>
          <Picture url={thumbnail} instead={<Icon fontSize="large" />} />
          <Mark sx={{ top: 6, left: 6 }}>{label}</Mark>
          {item.meta.compressed === false && <Mark sx={{ top: 6, right: 6, bgcolor: 'warning.dark' }}>Raw</Mark>}
        </>
      }
      actions={
        <Button size="small" onClick={onQuickLook} sx={cardButton}>
          Quick Look
        </Button>
      }
    />
  )
}
