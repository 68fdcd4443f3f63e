import { gameOfSlide } from '../../../../content/games/catalogue.ts'
import { switchSlideGame } from '../../../../content/games/gameLayers.ts'
import { QuickCreateDialog } from '../../../../editor/quickCreate/index.ts'
import type { HeskSlide } from '../../../../model/records.ts'
import { ovcEditGameSlide } from '../../deck/deckEdits.ts'
import { deckChoice } from './AddSlides.tsx'

/** Another game or other settings, for the next time that the slide goes live. */
export function EditGameDialog({ slide, onClose }: { slide: HeskSlide; onClose: () => void }) {
  const { themeId, formatIds } = deckChoice()
  return (
    <QuickCreateDialog
      title="Edit game"
      submitLabel="Save"
      initialType="game"
      initialOptions={{ game: gameOfSlide(slide)! }}
      initialThemeId={themeId}
      formatIds={formatIds}
      onClose={onClose}
      onCreate={async ({ options: { game } }) => {
        if (!game) throw new Error('No game picked')
        await ovcEditGameSlide(slide.id, (stored) => switchSlideGame(stored, game))
        onClose()
      }}
    />
  )
}
