import { useEffect, useState } from 'react'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { resolvePdfSaveTarget, type SaveTarget } from '../saveTarget.ts'

/** Where the export goes until the person says otherwise. Documents stay with their project, pictures leave it. */
export function useSaveTarget(name: string, ending: string, staysInProject: boolean) {
  const [usual, setUsual] = useState<SaveTarget | null>(null)
  const [chosen, setChosen] = useState<SaveTarget | null>(null)
  useEffect(() => {
    let isCurrent = true
    const projectPath = staysInProject ? getProjectFileService().projectPath : null
    resolvePdfSaveTarget(projectPath, `${name}.pdf`)
      .then((target) => isCurrent && setUsual(target))
      .catch((error: unknown) => console.error('[Export] No folder to save in:', error))
    return () => void (isCurrent = false)
  }, [name, staysInProject])
  const target = chosen ?? usual
  // The system's dialog may have put one of its own behind ours.
  const filename = target && target.filename.replace(/(\.(pdf|pptx|zip|pro|probundle))+$/i, '') + ending
  return { target: target && { ...target, filename: filename! }, setTarget: setChosen }
}
