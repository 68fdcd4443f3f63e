import Autocomplete from '@mui/material/Autocomplete'
import Box from '@mui/material/Box'
import LinearProgress from '@mui/material/LinearProgress'
import ListItemText from '@mui/material/ListItemText'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useMemo, useState } from 'react'
import { chartKeyOf, songOfSubmission } from '../../content/quickCreate/submission.ts'
import { keysLike } from '../../content/songs/keys.ts'
import { transposeChart } from '../../content/songs/transpose.ts'
import { findLibrarySongs, findPlanningCenterSongs, type FoundSong } from './findSongs.ts'
import { PlanningCenterImportHeader } from './PlanningCenterImportHeader.tsx'
import { useLatestAnswer } from '../../services/app/useLatestAnswer.ts'
import type { QuickCreateForm } from './useQuickCreateForm.ts'

const searchDelayMs = 300
const chartPlaceholder = '{title: Amazing Grace}\n[G]Amazing [C]grace...\n\n(chords optional — plain lyrics work too)'
const lineCounts = [1, 2, 3, 4, 6, 0]

function SongSearch({ form }: { form: QuickCreateForm }) {
  const [typed, setTyped] = useState('')
  const [picked, setPicked] = useState<{ song: FoundSong } | null>(null)
  const query = typed.trim().length >= 2 ? typed.trim() : null
  const ofLibrary = useMemo(() => (query ? findLibrarySongs(query) : []), [query])
  const remote = useLatestAnswer(query, findPlanningCenterSongs, searchDelayMs)
  const loaded = useLatestAnswer(picked, async ({ song }, isWanted) => {
    const { chordPro, key, song: facts } = await song.load()
    if (!isWanted()) return null
    form.fill({ heading: song.title })
    // The words of the song before must not stay under this one's title.
    form.setOptions({ chordPro: chordPro ?? '', key, song: facts })
    return chordPro ? null : `Could not read “${song.title}”’s chart — write or paste it below.`
  })
  const failure = loaded.error ? (loaded.error as Error).message || 'Could not load that song.' : null
  return (
    <>
      <Autocomplete
        clearOnBlur={false}
        forcePopupIcon={false}
        noOptionsText={query ? 'No song of that name' : 'Type a few letters of its title'}
        isOptionEqualToValue={(a, b) => a.key === b.key}
        autoHighlight
        size="small"
        options={[...ofLibrary, ...((!remote.isPending && remote.answer) || [])]}
        filterOptions={(all) => all}
        groupBy={({ group }) => group}
        getOptionLabel={({ title }) => title}
        onInputChange={(_event, text, reason) => reason !== 'reset' && setTyped(text)}
        onChange={(_event, song) => song && setPicked({ song })}
        renderOption={({ key: _label, ...row }, { key, title, subtitle }) => (
          <li key={key} {...row}>
            <ListItemText primary={title} secondary={subtitle} />
          </li>
        )}
        renderInput={(field) => (
          <TextField
            {...field}
            label="Song"
            placeholder="Find a song — your library or Planning Center"
            slotProps={{ ...field.slotProps, inputLabel: { ...field.slotProps.inputLabel, shrink: true } }}
          />
        )}
      />
      {loaded.isPending && <LinearProgress aria-label="Loading the song" sx={{ mt: -1.5 }} />}
      {!loaded.isPending && (failure ?? loaded.answer) && (
        <Typography role="alert" variant="body2" color={failure ? 'error' : 'textSecondary'} sx={{ mt: -1 }}>
          {failure ?? loaded.answer}
        </Typography>
      )}
    </>
  )
}

export function SongSource({ form }: { form: QuickCreateForm }) {
  const { options } = form
  const { chordPro = '', linesPerSlide = 2 } = options
  const key = chartKeyOf(options)
  const keys = keysLike(key)
  const write = (chart: string) => {
    // Key and rights are those of the song that was here, and say nothing of one that is pasted in its place.
    const hasKeptLines = chart.split('\n').some((line) => line.trim().length > 12 && chordPro.includes(line))
    const isOtherSong = Math.abs(chart.length - chordPro.length) > 1 && !hasKeptLines
    form.setOptions({ chordPro: chart, ...(isOtherSong && { key: undefined, song: undefined }) })
  }
  return (
    <>
      <SongSearch form={form} />
      <PlanningCenterImportHeader hint="Connect Planning Center to search your song library — or write the chart below." />
      <TextField
        autoFocus
        multiline
        minRows={7}
        maxRows={10}
        size="small"
        label="Chart"
        placeholder={chartPlaceholder}
        value={chordPro}
        onChange={(event) => write(event.target.value)}
        slotProps={{
          inputLabel: { shrink: true },
          htmlInput: { spellCheck: false, style: { fontFamily: 'monospace' } },
        }}
      />
      <TextField
        size="small"
        label="Song title"
        placeholder={songOfSubmission({ content: {}, options }).title}
        value={form.textOf('heading')}
        onChange={(event) => form.fill({ heading: event.target.value })}
        slotProps={{ inputLabel: { shrink: true } }}
      />
      <Box sx={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 1.5 }}>
        <TextField
          select
          size="small"
          label="Key"
          helperText="Transposes the chart above."
          value={key}
          onChange={({ target: { value } }) =>
            form.setOptions({ key: value, chordPro: transposeChart(chordPro, key, value) })
          }
        >
          {(keys.some((one) => one.key === key) ? keys : [{ key, label: key }, ...keys]).map((one) => (
            <MenuItem key={one.key} value={one.key}>
              {one.label}
            </MenuItem>
          ))}
        </TextField>
        <TextField
          select
          size="small"
          label="Lines per slide"
          value={linesPerSlide}
          onChange={(event) => form.setOptions({ linesPerSlide: Number(event.target.value) })}
        >
          {lineCounts.map((count) => (
            <MenuItem key={count} value={count}>
              {count || 'Whole section'}
            </MenuItem>
          ))}
        </TextField>
      </Box>
    </>
  )
}
