import '../bridge/install.ts'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { RootPage } from './app/RootPage.tsx'

createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <RootPage />
  </StrictMode>,
)
