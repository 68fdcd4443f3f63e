import { isInDialog, isEditableTarget } from '../../ui/keys/keyRouter.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { layerUnder, type CanvasInput } from './canvasInput.ts'
import { runningGesture } from './gesture.ts'

const copyPicture = encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="26" height="26"><g stroke="#fff" stroke-width="1.2" fill="#111"><path d="M7 7l5 13 2-5.5 5.5-2z"/><path d="M1 1l5 13 2-5.5 5.5-2z"/></g></svg>',
)
const copyCursor = `url("data:image/svg+xml,${copyPicture}") 1 1, copy`

type At = Pick<MouseEvent, 'clientX' | 'clientY'>
export interface HeldKeys {
  /** Space: the hand moves the slide whatever the tool is. */
  isPanning: () => boolean
  /** The pointer went on: with Alt held, its cursor tells where a drag would copy. */
  follow: (at: At) => void
  stop: () => void
}

/** On a chosen layer, a drag with Alt takes a copy along. */
function wouldCopy(input: CanvasInput, at: At): boolean {
  const { activeTool, selectedLayerIds } = useEditorStore.getState()
  if (activeTool !== 'select' || !selectedLayerIds.length) return false
  const hit = layerUnder(input, at)
  return hit !== null && !hit.locked && selectedLayerIds.includes(hit.id)
}

/** Losing the window lets the keys go: nobody tells of their release any more. */
export function watchHeldKeys(host: HTMLElement, input: CanvasInput): HeldKeys {
  let isPanning = false
  let isCopying = false
  let last: At = { clientX: -1, clientY: -1 }
  const show = () => {
    if (isPanning) host.style.cursor = 'grab'
    // A copy that is being dragged keeps its cursor until it is let go.
    else if (!runningGesture()) host.style.cursor = isCopying && wouldCopy(input, last) ? copyCursor : ''
  }
  const hold = (panning: boolean, copying: boolean) => {
    if (panning === isPanning && copying === isCopying) return
    ;[isPanning, isCopying] = [panning, copying]
    show()
  }
  // A button keeps the focus after a click; only for somebody who went there by keys does Space press it.
  let isFocusByKeys = true
  const onPress = () => (isFocusByKeys = false)
  const isMeantForCanvas = (target: EventTarget | null) =>
    !isEditableTarget(target) &&
    !isInDialog(target) &&
    (target === document.body || !isFocusByKeys || host.matches(':hover'))
  const onDown = (event: KeyboardEvent) => {
    if (event.repeat) return
    if (event.key === 'Alt') return hold(isPanning, true)
    if (event.key === 'Tab' || event.key.startsWith('Arrow')) isFocusByKeys = true
    if (event.code !== 'Space' || !isMeantForCanvas(event.target)) return
    // Else the page scrolls.
    event.preventDefault()
    hold(true, isCopying)
  }
  const onUp = (event: KeyboardEvent) => {
    if (event.code === 'Space') hold(false, isCopying)
    if (event.key === 'Alt') hold(isPanning, false)
  }
  const onBlur = () => hold(false, false)
  window.addEventListener('keydown', onDown)
  window.addEventListener('keyup', onUp)
  window.addEventListener('blur', onBlur)
  window.addEventListener('pointerdown', onPress, true)
  return {
    isPanning: () => isPanning,
    follow(at) {
      last = at
      if (isCopying || host.style.cursor) show()
    },
    stop() {
      window.removeEventListener('keydown', onDown)
      window.removeEventListener('keyup', onUp)
      window.removeEventListener('blur', onBlur)
      window.removeEventListener('pointerdown', onPress, true)
      host.style.cursor = ''
    },
  }
}
