import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { fileNameForName } from '../../services/projectFolder/fileNames.ts'
import { saveState } from '../saving/saveState.ts'
import { useEditorStore } from '../useEditorStore.ts'

/** Until a file is read it is known by its name on the disk, which can't hold the colon of "John 3:16". */
function takeTitles(): void {
  const { files } = useEditorStore.getState()
  const titled = files.map((file) => {
    const title = getLibraryService().getFileName(file.id)
    return title && title !== file.name && fileNameForName(title) === `${file.name}.hesk`
      ? { ...file, name: title }
      : file
  })
  if (titled.some((file, index) => file !== files[index]))
    saveState.withoutMarks(() => useEditorStore.setState({ files: titled }))
}

/** Gives the open project's files the titles that the library's index knows. Answers how to stop. */
export function followFileTitles(): () => void {
  const ends = [
    getLibraryService().subscribe(takeTitles),
    useEditorStore.subscribe((state, before) => state.currentProjectPath !== before.currentProjectPath && takeTitles()),
  ]
  return () => ends.forEach((end) => end())
}
