import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import { useState } from 'react'
import { crowdGameCatalogue, findCrowdGame, type CrowdGame } from '../../content/games/catalogue.ts'
import { normalizeGameSettings } from '../../content/games/gameSettings.ts'
import { Section } from '../../ui/dialogs/Section.tsx'
import { GameFieldsEditor } from '../../ui/fields/GameFieldsEditor.tsx'
import type { QuickCreateForm } from './useQuickCreateForm.ts'

const card = {
  display: 'block',
  p: 1,
  font: 'inherit',
  fontSize: 13,
  textAlign: 'left',
  border: '1px solid',
  borderColor: 'divider',
  borderRadius: 'var(--radius-md)',
  '&:hover, &:focus-visible': { bgcolor: 'action.hover' },
  '&[aria-pressed=true]': { borderColor: 'primary.main', bgcolor: 'action.selected' },
} as const

export function GamePicker({ form }: { form: QuickCreateForm }) {
  const { game } = form.options
  const picked = findCrowdGame(game?.gameId)
  const [isChoosing, setChoosing] = useState(false)
  const alone = isChoosing ? undefined : picked
  const pick = (one: CrowdGame) => {
    if (one !== picked) form.setOptions({ game: { gameId: one.id, settings: normalizeGameSettings(one.fields, null) } })
    setChoosing(false)
  }
  return (
    <>
      <Box sx={{ display: 'grid', gridTemplateColumns: alone ? '1fr' : '1fr 1fr', gap: 1 }}>
        {(alone ? [alone] : crowdGameCatalogue).map((one) => (
          <ButtonBase
            key={one.id}
            aria-label={one.name}
            aria-pressed={one === picked}
            sx={card}
            onClick={() => pick(one)}
          >
            <Box
              component="span"
              sx={{ display: 'inline-block', width: 10, height: 10, mr: 0.75, borderRadius: '50%', bgcolor: one.color }}
            />
            <b>{one.name}</b>
            <Box sx={{ color: 'text.secondary' }}>{one.description}</Box>
          </ButtonBase>
        ))}
      </Box>
      {alone && (
        <>
          <Button size="small" sx={{ alignSelf: 'start', justifySelf: 'start' }} onClick={() => setChoosing(true)}>
            Choose a different game
          </Button>
          <Section title={`${alone.name} settings`}>
            <GameFieldsEditor
              fields={alone.fields}
              values={game?.settings}
              onChange={(settings) => form.setOptions({ game: { gameId: alone.id, settings } })}
            />
          </Section>
        </>
      )}
    </>
  )
}
