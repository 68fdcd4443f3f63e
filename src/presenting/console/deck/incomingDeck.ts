import { useEditorStore } from '../../../hooks/useEditorStore.ts'

const { setState } = useEditorStore
let newest: Promise<unknown> | null = null

/** Until it has come, the slides of the one before are out of reach: a press would show the wrong presentation. */
export async function awaitDeck<Value>(load: Promise<Value>): Promise<Value> {
  newest = load
  setState({ ovcIsDeckComing: true })
  try {
    return await load
  } finally {
    // A slow load that was overtaken must not hide its successor.
    if (newest === load) {
      newest = null
      setState({ ovcIsDeckComing: false })
    }
  }
}

/** "Next" means the presentation that was asked for, however long that takes to read. */
export async function deckHasCome(): Promise<void> {
  while (newest) await newest.catch(() => {})
}
