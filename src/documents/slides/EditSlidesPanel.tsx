import AutoAwesomeOutlined from '@mui/icons-material/AutoAwesomeOutlined'
import BrushOutlined from '@mui/icons-material/BrushOutlined'
import PlaylistAdd from '@mui/icons-material/PlaylistAdd'
import SaveOutlined from '@mui/icons-material/SaveOutlined'
import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import { useEffect, useState, type ReactNode } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { framePorts } from '../../ui/requests/framePorts.ts'
import type { MenuOption } from '../../ui/menus/OptionsMenu.tsx'
import {
  findDocument,
  followsDocument,
  presentationFileForDocument,
  slidesOfPresentation,
} from '../../hooks/documents/documentSlides.ts'
import { adoptablePresentation } from '../../hooks/documents/highlightSlides.ts'
import { isSongPresentationId } from '../../hooks/documents/songHolders.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { highlightLabel } from '../../services/document/highlights/highlightTypes.ts'
import type { EditorSession } from '../session/editorSession.ts'
import { ProseSession } from '../session/ProseSession.ts'
import type { SongSession } from '../session/SongSession.ts'
import { useHeldSong } from '../song/useHeldSong.ts'
import { FormatSwitcherChips, useShownFormat } from './FormatSwitcherChips.tsx'
import { HighlightSlidePreview, type PreviewSlide } from './HighlightSlidePreview.tsx'
import { ExportActionButton } from './panelParts.tsx'
import {
  editDocumentPresentation,
  openSlideInDesigner,
  rebuildSlidesFromHighlights,
  startOver,
} from './presentationActions.ts'
import { PresentationHeader } from './PresentationHeader.tsx'
import { playlistHandoffOf, saveHighlightsToPlaylistItem } from './saveToPlaylistItem.ts'
import { SlideList } from './SlideList.tsx'
import { ThemeChoice } from './ThemeChoice.tsx'

const get = useEditorStore.getState
const bar = {
  flex: 'none',
  display: 'grid',
  gridTemplateColumns: '100%',
  gap: 0.75,
  p: 1.25,
  '&:empty': { display: 'none' },
}
const Frame = ({ head, children, foot }: Record<'head' | 'children' | 'foot', ReactNode>) => (
  <>
    <Box sx={{ ...bar, pb: 0.5 }}>{head}</Box>
    <Box sx={{ flex: 1, minHeight: 0, overflowY: 'auto', px: 1.25, py: 0.75 }}>{children}</Box>
    <Box sx={{ ...bar, borderTop: '1px solid var(--border-default)' }}>{foot}</Box>
  </>
)
const Hint = ({ children }: { children: string }) => (
  <Typography variant="body2" sx={{ my: 1, color: 'text.secondary', textAlign: 'center' }}>
    {children}
  </Typography>
)

/** Longer than slides take to follow an edit by themselves. */
const quietMs = 1200
function useUnmadeCounts({ editor, slides }: ProseSession) {
  const [counts, setCounts] = useState({ missing: 0, outdated: 0 })
  useEffect(() => {
    const count = () => {
      const { missing, media, outdated } = slides.unmade()
      setCounts({ missing: missing.length + media.length, outdated: outdated.length })
    }
    let timer = setTimeout(count)
    const countLater = (delayMs: number) => {
      clearTimeout(timer)
      timer = setTimeout(count, delayMs)
    }
    const onEdit = () => countLater(quietMs)
    const stop = slides.buttons.followSlides(() => countLater(100))
    editor.on('update', onEdit)
    return () => {
      clearTimeout(timer)
      stop()
      editor.off('update', onEdit)
    }
  }, [editor, slides])
  return counts
}

function MakeMissingSlides({ session }: { session: ProseSession }) {
  const { missing, outdated } = useUnmadeCounts(session)
  if (!missing && !outdated) return null
  const label = outdated
    ? 'Bring the slides up to date'
    : `Make ${missing === 1 ? 'the missing slide' : `${missing} missing slides`}`
  return (
    <ExportActionButton
      isPrimary
      icon={<AutoAwesomeOutlined />}
      label={label}
      loadingLabel="Making slides..."
      run={() => session.slides.makeSlidesFromHighlights()}
    />
  )
}

function ProseSlides({ session }: { session: ProseSession }) {
  const { documentId } = session
  const fileId = useEditorStore((state) => presentationFileForDocument(state, documentId))
  const slides = useEditorStore(useShallow((state) => slidesOfPresentation(state, documentId)))
  const adopted = useEditorStore(({ files }) => files.find(({ id }) => id === adoptablePresentation(documentId))?.name)
  const hasHandoff = useEditorStore((state) => playlistHandoffOf(state, documentId) !== null)
  const [preview, setPreview] = useState<PreviewSlide[] | null>(null)
  const { chips, demanded } = useShownFormat()
  const showPreview = () =>
    setPreview(
      session.slides
        .highlights()
        .map(({ type, html }, at) => ({ type, html, name: `${highlightLabel(type)} ${at + 1}` })),
    )
  const entries: MenuOption[] = [
    { label: 'Preview the highlights', act: showPreview },
    { label: 'Rebuild slides from highlights', act: () => rebuildSlidesFromHighlights(session) },
    { label: 'Open in Create, still following the text', act: () => openSlideInDesigner(fileId!, slides[0]?.id) },
    { label: 'Start another presentation', act: () => get().addNewPresentationCopyForDocument(documentId) },
    { label: 'Delete this presentation', act: () => startOver(documentId), isRisky: true },
  ]
  const head = (
    <>
      {fileId && <PresentationHeader fileId={fileId} entries={entries} />}
      <ThemeChoice documentId={documentId} fileId={fileId} />
      {slides.length > 0 && <FormatSwitcherChips {...chips} />}
    </>
  )
  const foot = (
    <>
      <MakeMissingSlides key={fileId} session={session} />
      {slides.length > 0 && (
        <ExportActionButton
          icon={<BrushOutlined />}
          label="Edit presentation"
          loadingLabel="Opening..."
          run={() => editDocumentPresentation(session)}
        />
      )}
      {hasHandoff && (
        <ExportActionButton
          icon={<PlaylistAdd />}
          label="Save to playlist"
          loadingLabel="Saving..."
          run={() => saveHighlightsToPlaylistItem(documentId)}
        />
      )}
    </>
  )
  return (
    <Frame head={head} foot={foot}>
      {!slides.length && (
        <Hint>
          Select some words and choose a highlight above: they become a slide, and it follows when you edit them.
        </Hint>
      )}
      {adopted && <Hint>{`The slides go into “${adopted}”.`}</Hint>}
      <SlideList {...{ slides, session, demanded }} />
      {slides.some((slide) => slide.sourceAnchor && !followsDocument(slide)) && (
        <Hint>Slides that were handed over for editing no longer follow the text.</Hint>
      )}
      {preview && <HighlightSlidePreview slides={preview} onClose={() => setPreview(null)} />}
    </Frame>
  )
}

function SongSlides({ session }: { session: SongSession }) {
  const { documentId: fileId } = session
  const { slides } = useHeldSong(session)
  const { chips, demanded } = useShownFormat()
  const isDraft = useEditorStore(({ files }) => files.some((file) => file.id === fileId && file.isDraft))
  const onEditPresentation = () =>
    isDraft
      ? get().openSavePresentationDialog(true)
      : openSlideInDesigner(fileId, framePorts().caretSlideId ?? slides[0]?.id)
  const foot = (
    <>
      {isDraft && (
        <ExportActionButton
          isPrimary
          icon={<SaveOutlined />}
          label="Save song"
          run={() => (session.flush(), get().openSavePresentationDialog(false))}
        />
      )}
      <ExportActionButton
        icon={<BrushOutlined />}
        label="Edit presentation"
        loadingLabel="Opening..."
        run={onEditPresentation}
      />
    </>
  )
  return (
    <Frame
      head={
        <>
          <ThemeChoice documentId={fileId} fileId={fileId} />
          <FormatSwitcherChips {...chips} />
        </>
      }
      foot={foot}
    >
      <SlideList {...{ slides, session, demanded }} />
    </Frame>
  )
}

function ChartWithoutSlides({ session }: { session: SongSession }) {
  const make = async () => {
    const { addSongFile } = await import('../../hooks/songs/songPresentation.ts')
    const [chordProSource, title] = [session.readSource(), findDocument(get(), session.documentId)!.name]
    await addSongFile({ chordProSource, title, key: session.currentKey() }, get().activeThemeId)
  }
  return (
    <Frame
      head={null}
      foot={
        <ExportActionButton
          isPrimary
          icon={<AutoAwesomeOutlined />}
          label="Make a presentation"
          loadingLabel="Making slides..."
          run={make}
        />
      }
    >
      <Hint>This chart has no slides.</Hint>
    </Frame>
  )
}

export function EditSlidesPanel({ session }: { session: EditorSession }) {
  if (session instanceof ProseSession) return <ProseSlides session={session} />
  const Slides = isSongPresentationId(session.documentId) ? SongSlides : ChartWithoutSlides
  return <Slides session={session as SongSession} />
}
