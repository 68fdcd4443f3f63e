import { playOrderOf } from '../../content/songs/rebindArrangements.ts'
import { buildChordProFromSlides } from '../../content/songs/writeChordPro.ts'
import type { HeldSong } from '../../hooks/documents/songHolders.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { toastService } from '../../services/app/toastService.ts'
import { restoredPlanningCenter } from '../../services/planningCenter/index.ts'

const digitsOf = (number: string | number | null | undefined) => String(number ?? '').replace(/\D/g, '')

async function ccliWarning(songId: string, ccliNumber: string | undefined): Promise<string> {
  if (!ccliNumber) return ''
  try {
    const theirs = await (await restoredPlanningCenter()).getSongDetails(songId)
    if (digitsOf(theirs?.ccliNumber) === digitsOf(ccliNumber)) return ''
    return `\n\nHeads up: this changes the song's CCLI number to ${ccliNumber}. Planning Center links CCLI numbers to SongSelect and may rename this song and replace its author and copyright with the SongSelect record.`
  } catch (error) {
    console.warn('[saveToPCO] CCLI pre-check failed (continuing without warning):', error)
    return ''
  }
}

export async function saveSongToPlanningCenter({ slides, song, arrangements: [main] }: HeldSong): Promise<void> {
  const { source, key, ccliNumber, author, copyright, tempo: bpm, timeSignature: meter } = song
  if (source?.kind !== 'pco') return
  if (!slides.length) return toastService.error('No slides to save.')
  const isWanted = await confirmService.confirm({
    title: 'Save changes back to Planning Center?',
    body: `Only chord-pro lyrics and chord positions will be sent. Design layers (backgrounds, video, custom themes) won't be saved to PCO.${await ccliWarning(source.songId, ccliNumber)}`,
    confirmLabel: 'Save to Planning Center',
    cancelLabel: 'Cancel',
  })
  if (!isWanted) return
  // Planning Center has fields of its own for the facts, and knows no nudged chords.
  const chart = buildChordProFromSlides({ slides, flavor: 'bare' })
    .replace(/\|ox-?\d+\]/g, ']')
    .trim()
  const facts = { key, ccliNumber, author, copyright, bpm, meter, sequence: main && playOrderOf(main, slides) }
  try {
    await (await restoredPlanningCenter()).saveChordChart(source.songId, source.arrangementId, chart, facts)
    toastService.success('Saved to Planning Center.')
  } catch (error) {
    console.error('[saveToPCO] Failed:', error)
    toastService.error('Failed to save to Planning Center.')
  }
}
