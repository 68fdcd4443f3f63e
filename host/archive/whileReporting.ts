const intervalMs = 200

/** Reports now and then while the work lasts, and once more at its end: every piece would flood the page. */
export async function whileReporting<T>(work: Promise<T>, report: () => void): Promise<T> {
  const timer = setInterval(report, intervalMs)
  try {
    const result = await work
    report()
    return result
  } finally {
    clearInterval(timer)
  }
}
