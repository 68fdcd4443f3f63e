let tail: Promise<unknown> = Promise.resolve()

/** Pictures are drawn one after the other: two at once would hold up the canvas and each other. */
export function enqueueThumbnailRender<T>(job: () => Promise<T>): Promise<T> {
  const result = tail.then(job)
  tail = result.catch(() => {})
  return result
}
