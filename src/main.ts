import '../bridge/install.ts'
import { findPage } from './app/routes.ts'

// Both at once: the page's own files are the larger part, and must not wait for React's.
const page = findPage(location.pathname, location.hash)()
void import('./app/RootPage.tsx').then(({ showRootPage }) => showRootPage(page))
