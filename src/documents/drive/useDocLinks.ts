import { useEffect, useState } from 'react'
import { loadDocLinks, subscribeDocLinks, type DocLink } from '../../services/document/drive/docLinks.ts'

export function useDocLinks(): readonly DocLink[] {
  const [links, setLinks] = useState<readonly DocLink[]>([])
  useEffect(() => {
    loadDocLinks().then(setLinks, (error: unknown) => console.warn('[docLinkStore] not read:', error))
    return subscribeDocLinks(setLinks)
  }, [])
  return links
}
