import '../bridge/install.ts'
import { findPage } from './app/routes.ts'

// This script stays small: what draws pages and the page itself then load side by side.
const page = findPage(location.pathname, location.hash)()
void import('./app/RootPage.tsx').then(({ showPage }) => showPage(page))
