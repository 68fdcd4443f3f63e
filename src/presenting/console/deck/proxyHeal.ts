import { writeSrcUpgradesToPresentationFile } from '../../../hooks/deck/deckWriteBack.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { replaceMediaSrcInSlides } from '../../../services/projectFolder/assets/mediaLayers.ts'
import type { HeskFile } from '../../../model/records.ts'
import { healProxyVideoFillsInSlides } from '../../../services/transcode/proxyVideoHeal.ts'

const { getState } = useEditorStore

/** Puts a pack's full clips in the place of its previews, on air and in the file, once they are downloaded. */
export async function healDeckProxies(replaceDeck: (deck: HeskFile) => Promise<void>): Promise<void> {
  const loaded = getState()
  const { ovcActivePresentationFileId: fileId, ovcActivePresentationFilePath: filePath } = loaded
  try {
    const upgrades = await healProxyVideoFillsInSlides(loaded.ovcActivePresentationFile?.slides ?? [])
    const state = getState()
    const { ovcActivePresentationFile: deck } = state
    const isSame = state.ovcActivePresentationFileId === fileId && state.ovcActivePresentationFilePath === filePath
    if (!upgrades.length || !deck || !isSame) return
    const { slides, changed } = replaceMediaSrcInSlides(deck.slides, upgrades)
    if (changed) await replaceDeck({ ...deck, slides })
    if (state.files.some(({ id }) => id === fileId)) state.applyMediaSrcUpgrades(upgrades)
    if (filePath && state.activeFileId !== fileId) await writeSrcUpgradesToPresentationFile(filePath, upgrades, {})
  } catch (error) {
    console.warn('[proxyVideoHeal] control-mode heal failed', error)
  }
}
