import FormatSize from '@mui/icons-material/FormatSize'
import LabelOutlined from '@mui/icons-material/LabelOutlined'
import MusicNote from '@mui/icons-material/MusicNote'
import MusicOff from '@mui/icons-material/MusicOff'
import Splitscreen from '@mui/icons-material/Splitscreen'
import ViewColumnOutlined from '@mui/icons-material/ViewColumnOutlined'
import Button from '@mui/material/Button'
import { useState } from 'react'
import { keysLike } from '../../content/songs/keys.ts'
import { playOrderOf } from '../../content/songs/rebindArrangements.ts'
import { isSongPresentationId, songOf, withSequence } from '../../hooks/documents/songHolders.ts'
import { toastService } from '../../services/app/toastService.ts'
import { useDocumentView } from '../documentView.ts'
import type { SongSession } from '../session/SongSession.ts'
import { keepFocus, ToolbarGap, ToolbarRow, ToolButton, ToolChoice } from '../toolbar/toolbarParts.tsx'
import { ViewTools } from '../toolbar/ViewTools.tsx'
import { changeDisplaySettings, useDisplaySettings, type SongDisplaySettings } from './displaySettings.ts'
import { DocumentArrangementEditor } from './DocumentArrangementEditor.tsx'
import { useHeldSong } from './useHeldSong.ts'

const lineCounts = [
  ...[1, 2, 3, 4, 6].map((value) => ({ value, label: `${value} ${value > 1 ? 'lines' : 'line'} a slide` })),
  { value: 0, label: 'A section a slide' },
]
const chordSizes = [
  { value: 'small', label: 'Small' },
  { value: 'medium', label: 'Medium' },
  { value: 'large', label: 'Large' },
] as const
const additions = [
  ['chord', 'Chord', MusicNote],
  ['sectionLabel', 'Section', LabelOutlined],
  ['slideBreak', 'Slide break', Splitscreen],
] as const

function ArrangementButton({ session }: { session: SongSession }) {
  const [isOpen, setOpen] = useState(false)
  const held = useHeldSong(session)
  const sections = songOf(held, '').sections.flatMap(({ type }) => type || [])
  const [main] = held.arrangements
  return (
    <>
      <Button size="small" color="inherit" onClick={() => (session.flush(), setOpen(true))}>
        Arrangement
      </Button>
      {isOpen && (
        <DocumentArrangementEditor
          initialSequence={main ? playOrderOf(main, held.slides) : sections}
          songSections={sections}
          onSave={(sequence) => session.change((now) => withSequence(now, sequence))}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  )
}

function SongTools({ session }: { session: SongSession }) {
  const { documentId } = session
  const { showChords, columns, fontSize, linesPerSlide } = useDisplaySettings(documentId)
  const key = useHeldSong(session).song.key || session.currentKey()
  const show = (change: Partial<SongDisplaySettings>) => changeDisplaySettings(documentId, change)
  const hasSlides = isSongPresentationId(documentId)
  const cut = (lines: number) => {
    show({ linesPerSlide: lines })
    session.cutIntoSlides(lines).catch((error: Error) => {
      show({ linesPerSlide })
      toastService.error(error.message)
    })
  }
  const add = (id: (typeof additions)[number][0]) => {
    if (id === 'chord') show({ showChords: true })
    session.runCommand(id, '')
  }
  return (
    <>
      <ToolChoice
        label="Key"
        value={key}
        shown={`Key ${key}`}
        options={keysLike(key).map(({ key: value, label }) => ({ value, label }))}
        onChange={(next) => session.changeSongKey(next)}
      />
      <ArrangementButton session={session} />
      {hasSlides && (
        <ToolChoice label="Lines on a slide" value={linesPerSlide} shown="Lines" options={lineCounts} onChange={cut} />
      )}
      <ToolbarGap />
      {additions
        .filter(([id]) => hasSlides || id !== 'slideBreak')
        .map(([id, label, Icon]) => (
          <Button
            key={id}
            size="small"
            color="inherit"
            aria-label={`Add ${label.toLowerCase()}`}
            startIcon={<Icon />}
            onMouseDown={keepFocus}
            onClick={() => add(id)}
          >
            {label}
          </Button>
        ))}
      <ToolbarGap />
      <ToolButton
        label="Hide chords"
        Icon={MusicOff}
        isOn={!showChords}
        onClick={() => show({ showChords: !showChords })}
      />
      <ToolButton
        label="Two columns"
        Icon={ViewColumnOutlined}
        isOn={columns === 2}
        onClick={() => show({ columns: 3 - columns })}
      />
      <ToolChoice
        label="Chord size"
        value={fontSize}
        shown={<FormatSize sx={{ fontSize: 18 }} />}
        options={chordSizes}
        onChange={(size) => show({ fontSize: size })}
      />
    </>
  )
}

export function SongToolbar({ session }: { session: SongSession }) {
  const isSourceShown = useDocumentView((view) => view.isSourceShown)
  return (
    <ToolbarRow label="Song">
      {!isSourceShown && <SongTools session={session} />}
      <ViewTools sourceName="ChordPro" />
    </ToolbarRow>
  )
}
