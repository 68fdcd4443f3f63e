import type { SvgIconComponent } from '@mui/icons-material'
import CoPresentOutlined from '@mui/icons-material/CoPresentOutlined'
import DescriptionOutlined from '@mui/icons-material/DescriptionOutlined'
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import LayersOutlined from '@mui/icons-material/LayersOutlined'
import MovieOutlined from '@mui/icons-material/MovieOutlined'
import MusicNoteOutlined from '@mui/icons-material/MusicNoteOutlined'
import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import { loadDocumentImport } from '../../documents/index.ts'
import { chordProEnding, deckEndings, importChordProFile, requestDeckImport } from '../../interchange/decks/index.ts'
import { requestPsdImport } from '../../interchange/psd/index.ts'
import { handleImportImages, handleImportVideos } from './importMedia.ts'
import type { SlideShow } from './slideShow.ts'

export interface ImportKind {
  ending: RegExp
  noun: string
  detail: string
  Icon: SvgIconComponent
  /** Of several only the first is imported. */
  takesOne?: boolean
  /** Pictures can become a presentation at once. */
  run(files: readonly File[], show?: SlideShow): Promise<unknown>
}

const deck = (ending: RegExp, noun: string, Icon: SvgIconComponent, run: (file: File) => unknown): ImportKind => ({
  ending,
  noun,
  Icon,
  detail: 'Import presentation',
  takesOne: true,
  run: async ([file]) => run(file!),
})

export const imageKind: ImportKind = {
  ending: /\.(jpe?g|jpe|jfif|png|webp|avif|gif|bmp|tiff?|hei[cf]|svg)$/i,
  noun: 'image',
  detail: 'Adds to project assets',
  Icon: ImageOutlined,
  run: handleImportImages,
}
/** One drop imports one kind: the first of these that is among its files. */
const importKinds: readonly ImportKind[] = [
  deck(deckEndings.proPresenter, 'ProPresenter file', SlideshowOutlined, (file) =>
    requestDeckImport('proPresenter', file),
  ),
  deck(deckEndings.powerPoint, 'PowerPoint file', CoPresentOutlined, (file) => requestDeckImport('powerPoint', file)),
  deck(chordProEnding, 'ChordPro song', MusicNoteOutlined, importChordProFile),
  {
    ending: /\.ps[db]$/i,
    noun: 'PSD file',
    detail: 'Opens in Create mode',
    Icon: LayersOutlined,
    run: requestPsdImport,
  },
  {
    ending: /\.(pdf|docx|md|markdown|txt|html?)$/i,
    noun: 'document',
    detail: 'Opens in Edit mode',
    Icon: DescriptionOutlined,
    takesOne: true,
    run: async ([file]) => (await loadDocumentImport())(file!),
  },
  imageKind,
  {
    ending: /\.(mp4|m4v|mov|webm|avi|mkv|wmv|mpe?g|mts)$/i,
    noun: 'video',
    detail: 'Process for upload',
    Icon: MovieOutlined,
    run: handleImportVideos,
  },
]

export function planImport(dropped: readonly File[]) {
  const rows = importKinds
    .map((kind) => ({ kind, files: dropped.filter(({ name }) => kind.ending.test(name)) }))
    .filter(({ files }) => files.length)
  const taken = rows[0]?.files.slice(0, rows[0].kind.takesOne ? 1 : undefined) ?? []
  return { rows, taken, leftOut: dropped.filter((file) => !taken.includes(file)) }
}
