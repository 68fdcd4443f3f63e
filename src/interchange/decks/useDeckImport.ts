import { useEffect, useEffectEvent, useRef, useState } from 'react'

const creepMs = 200

export interface DeckReader<Result> {
  ending: RegExp
  wrongFile: string
  noSlides: string
  read(file: File): Promise<Result>
}
export interface DeckImportProps<Result> {
  initialFile?: File
  onImportComplete: (result: Result, file: File) => Promise<void> | void
  onClose: () => void
}

/** Reads one file at a time for an import dialog. */
export function useDeckImport<Result extends { slides: readonly unknown[] }>(
  reader: DeckReader<Result>,
  { initialFile, onImportComplete, onClose }: DeckImportProps<Result>,
) {
  const [work, setWork] = useState<{ name: string; progress: number } | null>(null)
  const [error, setError] = useState<string | null>(null)
  const isRunning = useRef(false)
  const start = async (file: File | undefined) => {
    if (!file || isRunning.current) return
    if (!reader.ending.test(file.name)) return setError(reader.wrongFile)
    isRunning.current = true
    setError(null)
    setWork({ name: file.name, progress: 10 })
    const creep = () => setWork((now) => now && { ...now, progress: Math.min(90, now.progress + 10) })
    const timer = setInterval(creep, creepMs)
    try {
      const result = await reader.read(file).finally(() => clearInterval(timer))
      if (!result.slides.length) throw new Error(reader.noSlides)
      setWork({ name: file.name, progress: 100 })
      await onImportComplete(result, file)
      onClose()
    } catch (thrown) {
      setError(thrown instanceof Error ? thrown.message : 'Import failed')
    }
    isRunning.current = false
    setWork(null)
  }
  const startWithGiven = useEffectEvent(() => void start(initialFile))
  useEffect(() => {
    const timer = setTimeout(() => startWithGiven())
    return () => clearTimeout(timer)
  }, [])
  return { work, error, start, clearError: () => setError(null) }
}
