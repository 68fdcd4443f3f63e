import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { keysLike, transposeKey } from '../../content/songs/keys.ts'
import { baseKeyOf, playlistItemCardMeta, transposeFor } from '../../services/playlists/cardMeta.ts'
import type { Playlist, PresentationItem } from '../../services/playlists/records.ts'
import type { HeskFile } from '../../model/records.ts'
import { isDeliberateThemeOverride, resolveThemeForContent } from '../../model/themeResolution.ts'
import { ChoosePresentation } from '../adding/ChoosePresentation.tsx'
import { itemEditsOf, slidesEditorOf, type ItemPatch } from '../rows/itemEdits.ts'
import { SavedField } from './fields.tsx'
import { FirstSlide, firstSlideOf, usePresentationFile } from './FirstSlide.tsx'
import { ThemeChoice } from './ThemeChoice.tsx'

interface FieldProps {
  item: PresentationItem
  patch: (fields: ItemPatch) => unknown
}
const maxSemitones = 11

function TransposeControl({ item, patch, baseKey }: FieldProps & { baseKey: string | undefined }) {
  const semitones = item.transpose ?? 0
  const read = (text: string) => Math.max(-maxSemitones, Math.min(maxSemitones, Math.trunc(Number(text)) || 0))
  if (!baseKey)
    return (
      <SavedField
        type="number"
        label="Transpose (semitones)"
        helperText="No base key known for this song — pick semitones directly. Set a key on the song file, or import from PCO, to get a key picker here."
        value={String(semitones)}
        onSave={(text) => patch({ transpose: read(text) || undefined })}
      />
    )
  const keys = keysLike(baseKey)
  // The list may spell a key otherwise than the plan does.
  const spelled = (name: string) => keys.find(({ key }) => !transposeFor(name, key))?.key
  return (
    <TextField
      select
      label="Play in"
      helperText={`Original key ${baseKey}`}
      value={spelled(transposeKey(baseKey, semitones))}
      onChange={({ target }) => void patch({ transpose: transposeFor(baseKey, target.value) })}
    >
      {keys.map(({ key, label }) => (
        <MenuItem key={key} value={key}>
          {key === spelled(baseKey) ? `${label} (original)` : label}
        </MenuItem>
      ))}
    </TextField>
  )
}

function ArrangementChoice({ item, patch, file }: FieldProps & { file: HeskFile | undefined }) {
  const { ref } = item
  const names = new Set([
    ...(file?.arrangements ?? []).map(({ name }) => name),
    ...(ref?.arrangement ? [ref.arrangement] : []),
  ])
  if (!names.size) return null
  return (
    <TextField
      select
      label="Arrangement"
      value={ref.arrangement ?? ''}
      slotProps={{ select: { displayEmpty: true }, inputLabel: { shrink: true } }}
      onChange={({ target }) => void patch({ ref: { ...ref, arrangement: target.value || undefined } })}
    >
      <MenuItem value="">As written</MenuItem>
      {[...names].map((name) => (
        <MenuItem key={name} value={name}>
          {name}
        </MenuItem>
      ))}
    </TextField>
  )
}

/** What a row plays, and how it does this time. */
export function PresentationDetails({ playlist, item, patch }: FieldProps & { playlist: Playlist }) {
  const { entry, projectPath, file } = usePresentationFile(item)
  const [isReplacing, setReplacing] = useState(false)
  const { title, kind } = playlistItemCardMeta(item)
  const { themeId, source } = resolveThemeForContent({
    playlistItemThemeId: item.themeOverride?.projectId,
    playlistThemeId: playlist.theme?.projectId,
    slide: firstSlideOf(file),
    file,
  })
  const editSlides = slidesEditorOf(item)
  return (
    <>
      <Typography variant="h5" component="h3" sx={{ overflowWrap: 'anywhere' }}>
        {title}
      </Typography>
      <Box>
        {entry && (
          <FirstSlide
            file={file}
            projectPath={projectPath}
            themeId={isDeliberateThemeOverride(source) ? themeId : null}
          />
        )}
        <Box sx={{ display: 'flex', gap: 0.5, ml: -0.5 }}>
          {editSlides && (
            <Button size="small" onClick={editSlides}>
              Edit slides
            </Button>
          )}
          <Button size="small" onClick={() => setReplacing(true)}>
            Replace…
          </Button>
          <Button size="small" onClick={() => void itemEditsOf(playlist.id).detach(item.id)}>
            Detach
          </Button>
        </Box>
      </Box>
      <ArrangementChoice {...{ item, patch, file }} />
      {(kind === 'song' || !!item.transpose) && (
        <TransposeControl {...{ item, patch }} baseKey={baseKeyOf(item, entry)} />
      )}
      <ThemeChoice
        label="Theme"
        themeId={item.themeOverride?.projectId}
        inheritedId={themeId}
        chooseText="Theme for this item…"
        noneText="None (follows the playlist)"
        onChange={(themeOverride) => patch({ themeOverride })}
      />
      {isReplacing && <ChoosePresentation playlist={playlist} item={item} onClose={() => setReplacing(false)} />}
    </>
  )
}
