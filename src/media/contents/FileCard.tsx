import ArticleOutlined from '@mui/icons-material/ArticleOutlined'
import BrushOutlined from '@mui/icons-material/BrushOutlined'
import MoreVert from '@mui/icons-material/MoreVert'
import IconButton from '@mui/material/IconButton'
import { useCallback, useRef, useState } from 'react'
import { OptionsMenu } from '../../ui/menus/OptionsMenu.tsx'
import { NameField } from '../../ui/fields/NameField.tsx'
import { filePlaced } from '../../hooks/saving/fileTurns.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { StoreFile, StoreSlide } from '../../model/records.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { fileThumbnailName, splitFilePath } from '../../services/projectFolder/project/projectLayout.ts'
import { toDataUrl } from '../../services/projectFolder/storage/dataUrl.ts'
import { counted } from '../../services/app/amountTexts.ts'
import { Mark, Picture } from '../parts.tsx'
import { useAnswerWhenSeen } from '../useAnswer.ts'
import { Card, cardButton } from './Card.tsx'
import type { ListedProjectFile } from './fileSections.ts'

const { getState } = useEditorStore

export const FileIcon = ({ kind }: { kind: string }) => (kind === 'document' ? <ArticleOutlined /> : <BrushOutlined />)

async function readFilePicture(filename: string, fileId = ''): Promise<string | null> {
  // It moves with a file that is just being renamed.
  await filePlaced(fileId)
  const { stem, folder } = splitFilePath(filename)
  const bytes = await getProjectFileService()
    .readThumbnail(`files/${fileThumbnailName(stem, folder)}`)
    .catch(() => null)
  return bytes?.length ? toDataUrl(bytes, 'image/webp') : null
}

const isPage = ({ source, slideType }: StoreSlide) => source !== 'document' && slideType !== 'button-design'
const hasSongWords = ({ variants }: StoreSlide) =>
  Object.values(variants).some(({ layers }) => layers.some(({ text }) => text?.sectionId ?? text?.sectionName))

async function deleteFile({ id, name }: StoreFile): Promise<void> {
  const question = {
    title: `Delete "${name}"?`,
    body: 'The file is removed from this project.',
    confirmLabel: 'Delete',
    confirmColor: 'error',
  } as const
  if (await confirmService.confirm(question)) getState().deleteFile(id)
}

export function FileCard({ listed, onOpen }: { listed: ListedProjectFile; onOpen: (fileId: string) => void }) {
  const { filename, name, kind, file } = listed
  const slides = useEditorStore((state) => state.slides)
  const isOpen = useEditorStore((state) => state.activeFileId === file?.id)
  const [picture, place] = useAnswerWhenSeen(
    useCallback(() => readFilePicture(filename, file?.id), [filename, file?.id]),
  )
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [isRenaming, setRenaming] = useState(false)
  const options = useRef<HTMLButtonElement>(null)
  // The slides of a file are read when it is first opened.
  const pages = file ? slides.filter((slide) => slide.fileId === file.id && isPage(slide)) : []
  const isChangeable = file && !getProjectFileService().isReadOnly()
  const entries = isChangeable && [
    { label: 'Rename', act: () => setRenaming(true) },
    { label: 'Duplicate', act: () => getState().duplicateFile(file.id) },
    { label: 'Delete', act: () => deleteFile(file), isRisky: true },
  ]
  return (
    <>
      <Card
        ref={place}
        name={name}
        facts={[pages.length ? counted(pages.length, 'page') : kind, isOpen && 'open now'].filter(Boolean).join(' · ')}
        isDimmed={!file}
        onClick={() =>
          file ? onOpen(file.id) : toastService.error(`Couldn't open "${name}" — it isn't loaded in this project yet.`)
        }
        onContextMenu={() => setAnchor(options.current)}
        nameField={
          isRenaming ? (
            <NameField
              label="File name"
              name={name}
              onRename={(next) => getState().renameFile(file!.id, next)}
              onEnd={() => setRenaming(false)}
            />
          ) : undefined
        }
        picture={
          <>
            <Picture url={picture} instead={<FileIcon kind={kind} />} />
            {(file?.song || pages.some(hasSongWords)) && <Mark sx={{ top: 6, left: 6 }}>Song</Mark>}
          </>
        }
        actions={
          entries && (
            <IconButton
              ref={options}
              size="small"
              aria-label={`Options of ${name}`}
              aria-haspopup="menu"
              onClick={() => setAnchor(options.current)}
              sx={cardButton}
            >
              <MoreVert fontSize="small" />
            </IconButton>
          )
        }
      />
      {entries && <OptionsMenu entries={entries} anchor={anchor} close={() => setAnchor(null)} />}
    </>
  )
}
