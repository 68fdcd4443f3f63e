import { useEffect, useState } from 'react'
import { loadFormsRegistry, subscribeForms, type FormsRegistry } from './formsService.ts'

/** Null until it is read. */
export function useFormsRegistry(): FormsRegistry | null {
  const [registry, setRegistry] = useState<FormsRegistry | null>(null)
  useEffect(() => {
    void loadFormsRegistry().then((loaded) => setRegistry((known) => known ?? loaded))
    return subscribeForms(setRegistry)
  }, [])
  return registry
}
