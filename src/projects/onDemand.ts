import { lazy } from 'react'

export const loadCreatePresentationFromMedia = async () =>
  (await import('./newPresentation/createPresentationFromMedia.ts')).createPresentationFromMedia
/** Loads when it is first shown: put it in a `Suspense`. */
export const CloudPicker = lazy(async () => ({ default: (await import('./cloud/CloudPicker.tsx')).CloudPicker }))
