/** The tunable numbers of the editor's store. Those of boxes and handles stand in `src/geometry/handles.ts`. */
export const editorTuning = {
  /** Steps that end within this time of the step before become one with it. */
  historyMergeMs: 250,
  /** Snapshots of one place. They share every unchanged layer, so a step costs little more than what it changed. */
  historySnapshots: 200,
  /** Places that were left with steps to undo. */
  historyPlaces: 500,
  fileHistoryBytes: 64 * 1024 * 1024,
  typingChunkMs: 1000,
  typingChunkCharacters: 30,
  typingSnapshots: 200,
  thumbnailMarkMs: 500,
  viewRefitMs: 50,
  engineReleaseMs: 100,
  pasteOffset: 20,
  translationPauseMs: 300,
}

/** On a small display the slide would else be hardly larger than its own thumbnail. */
export const slidesPanelWidthPx = globalThis.screen?.width < 1200 ? 168 : 240
