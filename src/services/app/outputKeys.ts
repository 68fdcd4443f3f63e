const channelName = 'hesk-output-keys'
/** Those of slides, parts of songs, clears and buttons. F11 is about the window that it was pressed in. */
const showKeys = /^(Arrow\w+|Page(Up|Down)| |Enter|F(?!11$)\d+|[a-z\d])$/i

/** A click on an output gives it the focus; the operator's keys and clicker must go on working. Answers how to stop. */
export function passKeysToEditor(): () => void {
  const channel = new BroadcastChannel(channelName)
  const pass = ({ key, code, repeat, shiftKey, ctrlKey, metaKey, altKey }: KeyboardEvent) => {
    if (showKeys.test(key) && !ctrlKey && !metaKey && !altKey) channel.postMessage({ key, code, repeat, shiftKey })
  }
  addEventListener('keydown', pass)
  return () => {
    removeEventListener('keydown', pass)
    channel.close()
  }
}

export function onOutputKey(listener: (key: KeyboardEventInit) => void): () => void {
  const channel = new BroadcastChannel(channelName)
  channel.addEventListener('message', ({ data }) => listener(data as KeyboardEventInit))
  return () => channel.close()
}
