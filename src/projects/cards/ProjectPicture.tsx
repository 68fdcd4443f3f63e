import FolderOutlined from '@mui/icons-material/FolderOutlined'
import Box from '@mui/material/Box'
import { useEffect, useRef, useState } from 'react'
import { drawCollage } from '../../previews/projectThumbnail.ts'
import type { ProjectSummary } from '../../services/projectFolder/project/projectSummary.ts'

const size = { width: 400, height: 280 }
const maxPictures = 4
/** Smaller ones were written by mistake. */
const minWidthPx = 11

async function loadPicture(path: string, version: number): Promise<HTMLImageElement | null> {
  const url = globalThis.desktopAPI?.asset?.toProtocolUrl?.(path)
  if (!url) return null
  const image = new Image()
  // The same file holds another picture after the next save.
  image.src = `${url}?v=${version}`
  return image.decode().then(
    () => image,
    () => null,
  )
}

async function loadPictures({ path, hasThumbnail, designThumbnailPaths, lastModified }: ProjectSummary) {
  const cover = hasThumbnail ? await loadPicture(`${path}/thumbnail.webp`, lastModified) : null
  if (cover && cover.width >= minWidthPx) return [cover]
  const found: HTMLImageElement[] = []
  for (const picture of designThumbnailPaths) {
    if (found.length === maxPictures) break
    const image = await loadPicture(picture, lastModified)
    if (image) found.push(image)
  }
  return found
}

/** What a project looks like: its cover, else its first files. */
export function ProjectPicture({ project }: { project: ProjectSummary }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const [isDrawn, setIsDrawn] = useState(false)
  const { path, lastModified, hasThumbnail, available } = project
  const pictures = project.designThumbnailPaths.join('\n')
  useEffect(() => {
    let isGone = false
    const draw = async () => {
      const images = available === false ? [] : await loadPictures(project)
      const context = canvas.current?.getContext('2d')
      if (isGone || !context) return
      if (images.length) drawCollage(context, images, size)
      setIsDrawn(images.length > 0)
    }
    void draw()
    return () => {
      isGone = true
    }
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- every listing brings new records of the same projects
  }, [path, lastModified, hasThumbnail, available, pictures])
  return (
    <Box sx={{ position: 'relative', aspectRatio: '10 / 7', display: 'grid', placeItems: 'center', bgcolor: '#111' }}>
      <canvas
        ref={canvas}
        {...size}
        aria-hidden
        style={{ position: 'absolute', inset: 0, width: '100%', height: '100%', opacity: isDrawn ? 1 : 0 }}
      />
      {!isDrawn && <FolderOutlined sx={{ fontSize: 40, color: 'text.disabled' }} />}
    </Box>
  )
}
