import ImageOutlined from '@mui/icons-material/ImageOutlined'
import MovieOutlined from '@mui/icons-material/MovieOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { counted, formatSize } from '../../services/app/amountTexts.ts'
import { toastService } from '../../services/app/toastService.ts'
import { isVideoType, listPackLocalFiles } from '../../services/packs/installedPacks.ts'
import { entryOf, isPackInstalled } from '../../services/packs/packRegistry.ts'
import type { PackLocalFile } from '../../services/projectFolder/project/workspaceListings.ts'
import { cardGrid } from './listPages.tsx'
import { Cover } from './PackCard.tsx'

const reveal = (path: string) =>
  void globalThis
    .desktopAPI!.showItemInFolder(path)
    .catch(() => toastService.error('This computer has no program that shows folders.'))

function PackFileTile({ file: { name, path, size, type } }: { file: PackLocalFile }) {
  const Icon = isVideoType(type) ? MovieOutlined : ImageOutlined
  const isPicture = !isVideoType(type) && type !== 'pdf'
  return (
    <li>
      <ButtonBase
        title="Show in its folder"
        onClick={() => reveal(path)}
        sx={{
          display: 'block',
          width: '100%',
          textAlign: 'left',
          borderRadius: 'var(--radius-md)',
          '&:focus-visible': { outline: '2px solid var(--accent-main)' },
        }}
      >
        <Box
          sx={{
            position: 'relative',
            display: 'grid',
            placeItems: 'center',
            aspectRatio: '16 / 9',
            mb: 0.5,
            overflow: 'hidden',
            borderRadius: 'inherit',
            bgcolor: 'var(--bg-elevated)',
          }}
        >
          {isPicture ? (
            <Cover src={globalThis.desktopAPI!.asset.toProtocolUrl(path)} fit="contain" />
          ) : (
            <Icon color="disabled" />
          )}
        </Box>
        <Typography variant="body2" noWrap>
          {name}
        </Typography>
        <Typography
          variant="caption"
          sx={{ color: 'text.secondary' }}
        >{`${type.toUpperCase()} · ${formatSize(size)}`}</Typography>
      </ButtonBase>
    </li>
  )
}

/** The finished pictures and clips of an installed pack. */
export function PackFiles({ slug }: { slug: string }) {
  const entry = useEditorStore((state) => entryOf(state.installedPacks, slug))
  const [files, setFiles] = useState<PackLocalFile[]>([])
  useEffect(() => {
    let isWanted = true
    const isFinished = ({ path }: PackLocalFile) =>
      /\/(exports|bundles|final)\//.test(path.slice(path.indexOf(`/Downloads/${slug}/`)))
    void listPackLocalFiles(slug).then((all) => isWanted && setFiles(all.filter(isFinished)))
    return () => void (isWanted = false)
  }, [slug, entry])
  if (!isPackInstalled(entry) || !files.length) return null
  return (
    <section aria-label="Files">
      <Typography
        variant="h4"
        component="h3"
        sx={{ mb: 1.5 }}
      >{`${counted(files.length, 'file')} on this computer`}</Typography>
      <Box component="ul" sx={cardGrid(160)}>
        {files.map((file) => (
          <PackFileTile key={file.path} file={file} />
        ))}
      </Box>
    </section>
  )
}
