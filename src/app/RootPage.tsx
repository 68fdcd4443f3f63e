import { lazy, Suspense } from 'react'
import { findPage } from './routes.ts'

const load = findPage(location.pathname, location.hash)
const Page = lazy(async () => ({ default: await load() }))

/** The one page that every window loads; its address decides what it shows. */
export const RootPage = () => (
  <Suspense fallback={null}>
    <Page />
  </Suspense>
)
