import { useEffect, useState } from 'react'
import { loadFormsRegistry, refreshForms, subscribeForms, type FormsRegistry } from './formsService.ts'

/** Null until it is read. */
export function useFormsRegistry(): FormsRegistry | null {
  const [registry, setRegistry] = useState<FormsRegistry | null>(null)
  useEffect(() => {
    void loadFormsRegistry().then((loaded) => setRegistry((known) => known ?? loaded))
    void refreshForms()
    return subscribeForms(setRegistry)
  }, [])
  return registry
}
