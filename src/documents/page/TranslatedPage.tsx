import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { Editor } from '@tiptap/core'
import { EditorContent } from '@tiptap/react'
import { useEffect, useState } from 'react'
import { keepTranslation, primaryLanguageOf, showDocumentLanguage } from '../../hooks/documents/documentLanguages.ts'
import { findDocument } from '../../hooks/documents/documentSlides.ts'
import { isSongDocument } from '../../hooks/documents/songHolders.ts'
import { slidesOfFile } from '../../hooks/saving/fileContent.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { EditorDocument } from '../../model/records.ts'
import { contentOf, documentExtensions, readDocumentContent } from '../../services/document/editor/documentSchema.ts'
import { withChords } from '../../services/document/song/chordLayer.ts'
import { songExtensions } from '../../services/document/song/songSchema.ts'
import { buildSongDocument, segmentsOfSlides } from '../../services/document/song/songSheet.ts'
import { TranslationService } from '../../services/translation/translationService.ts'
import { editorAttributes } from '../session/editorSession.ts'
import { Paper } from './DocumentPage.tsx'

const get = useEditorStore.getState

/** Its words are corrected on the slides, which hold them. */
function songEditor(documentId: string, primaryLanguage: string): Editor {
  const slides = slidesOfFile(get(), documentId).map((slide) => ({ ...slide, primaryLanguage }))
  const { json, decorations } = buildSongDocument(segmentsOfSlides(slides))
  const editor = new Editor({
    content: json,
    editable: false,
    extensions: songExtensions(),
    editorProps: { attributes: editorAttributes('Translated song') },
  })
  editor.view.dispatch(withChords(editor.state.tr, { chords: decorations, editingId: null }))
  return editor
}

function proseEditor(document: EditorDocument, code: string): Editor {
  const translation = document.languageVariants?.[code]
  return new Editor({
    content: contentOf(readDocumentContent(translation?.content ?? document.content)),
    extensions: documentExtensions(),
    editorProps: { attributes: editorAttributes('Translated text') },
    onUpdate: ({ editor }) =>
      keepTranslation(document.id, code, { ...translation, content: contentOf(editor.state.doc) }),
  })
}

/** A document in another language than its own. Slides are made from the original alone. */
export function TranslatedPage({ documentId, code }: { documentId: string; code: string }) {
  const [editor] = useState(() => {
    const document = findDocument(get(), documentId)!
    return isSongDocument(document) ? songEditor(documentId, code) : proseEditor(document, code)
  })
  // Not when the effect is only run again, as it is in development.
  useEffect(() => () => void setTimeout(() => editor.view.dom.isConnected || editor.destroy()), [editor])
  const name = TranslationService.getSupportedLanguages().find((one) => one.code === code)?.name ?? code
  const back = () => showDocumentLanguage(documentId, primaryLanguageOf(get(), findDocument(get(), documentId)!))
  return (
    <>
      <Alert
        severity="info"
        square
        action={
          <Button size="small" color="inherit" onClick={back}>
            Show the original
          </Button>
        }
      >
        {`The ${name} translation. ${editor.isEditable ? 'What you change here leaves the original as it is.' : 'Correct its words on the slides, in Create.'}`}
      </Alert>
      <Box lang={code} sx={{ flex: 1, minHeight: 0, display: 'flex' }}>
        <Paper documentId={documentId}>
          <EditorContent editor={editor} />
        </Paper>
      </Box>
    </>
  )
}
