import AutoAwesome from '@mui/icons-material/AutoAwesome'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import FormControlLabel from '@mui/material/FormControlLabel'
import Switch from '@mui/material/Switch'
import Typography from '@mui/material/Typography'
import { useEffect, useEffectEvent } from 'react'
import { readPastedPassage, type ScripturePassage } from '../../content/scripture/passages.ts'
import { listScriptureTranslations, rememberVerseNumbers } from '../../services/scripture/scriptureService.ts'
import { QuickCreateFieldRow } from './QuickCreateFieldRow.tsx'
import { ScriptureReferenceInput } from './ScriptureReferenceInput.tsx'
import { usePassageLookup } from './usePassageLookup.ts'
import type { QuickCreateForm } from './useQuickCreateForm.ts'

const Choice = ({ label, isOn, onChange }: { label: string; isOn: boolean; onChange: (isOn: boolean) => void }) => (
  <FormControlLabel
    label={label}
    control={<Switch size="small" checked={isOn} onChange={(_event, on) => onChange(on)} />}
    sx={{ m: 0, gap: 0.5 }}
  />
)

/** A lookup never replaces words that the user pasted or changed: it is offered instead. */
export function PassageSource({ form }: { form: QuickCreateForm }) {
  const { reference = '', perVerse = false, verseNumbers = true, lookedUp } = form.options
  const text = form.textOf('text')
  const isOwnText = text.trim() !== '' && text !== lookedUp?.text
  const lookup = usePassageLookup(reference)
  const take = (passage: ScripturePassage | null) => {
    form.fill({ text: passage?.text ?? '' })
    form.setOptions({ lookedUp: passage ?? undefined, translation: passage?.translation })
  }
  const follow = useEffectEvent((passage: ScripturePassage | null) => isOwnText || take(passage))
  useEffect(() => void follow(lookup.passage), [lookup.passage])
  const write = (words: string) => {
    const pasted = words.length > text.length + 1 ? readPastedPassage(words) : null
    form.fill({ text: pasted?.text ?? words })
    const named = listScriptureTranslations().find(({ code, available }) => available && code === pasted?.translation)
    if (named) lookup.setTranslation(named.code)
    if (pasted) form.setOptions({ reference: pasted.reference, translation: pasted.translation })
    // Other words in place of all that were here may be of any translation.
    else if (!words.includes(text.slice(0, 20)) && !words.includes(text.slice(-20)))
      form.setOptions({ translation: undefined })
  }
  const offered = isOwnText && lookup.passage?.text !== lookedUp?.text ? lookup.passage : null
  return (
    <>
      <ScriptureReferenceInput
        value={reference}
        onChange={(typed) => form.setOptions({ reference: typed })}
        lookup={lookup}
      />
      {lookup.error && !isOwnText && (
        <Typography role="alert" variant="body2" color="error" sx={{ mt: -1 }}>
          {lookup.error}
        </Typography>
      )}
      <QuickCreateFieldRow field={form.fields[0]!} form={form} onText={write} />
      {offered && (
        <Button
          size="small"
          startIcon={<AutoAwesome />}
          onClick={() => take(offered)}
          sx={{ justifySelf: 'start', mt: -1.5 }}
        >
          {`Use imported: ${offered.reference} (${offered.translation})`}
        </Button>
      )}
      <Box sx={{ display: 'flex', flexWrap: 'wrap', columnGap: 3 }}>
        <Choice label="One slide per verse" isOn={perVerse} onChange={(isOn) => form.setOptions({ perVerse: isOn })} />
        <Choice
          label="Verse numbers"
          isOn={verseNumbers}
          onChange={(isOn) => {
            rememberVerseNumbers(isOn)
            form.setOptions({ verseNumbers: isOn })
          }}
        />
      </Box>
    </>
  )
}
