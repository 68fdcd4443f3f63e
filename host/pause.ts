/** Does not keep the program alive. Made of the plain timer, which tests can move forward. */
export const pause = (ms: number): Promise<void> =>
  new Promise((resolve) => {
    setTimeout(resolve, ms).unref()
  })
