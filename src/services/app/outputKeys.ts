const channelName = 'hesk-output-keys'
const showKeys = /^(Arrow\w+|Page(Up|Down)| |F[1-4])$/

/** A click on an output gives it the focus; the operator's keys and clicker must go on working. Answers how to stop. */
export function passKeysToEditor(): () => void {
  const channel = new BroadcastChannel(channelName)
  const pass = ({ key, code, repeat, ctrlKey, metaKey, altKey }: KeyboardEvent) => {
    if (showKeys.test(key) && !ctrlKey && !metaKey && !altKey) channel.postMessage({ key, code, repeat })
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
