/*
 * Shows a rich text editor, a code editor and a file drop zone on one page, the editors with
 * starting content and the drop zone limited to images.
 */
import { screenOf } from '../../runtime'
import { codeEditor, htmlEditor } from '../../runtime/view/sets/editors'
import { dropZone } from '../../runtime/view/sets/files'
import { samplePage } from './sample'

export class Editors extends screenOf('Editors', {
  page: samplePage('Testi e file', {
    text: htmlEditor({ value: 'Oggi <b>pizza</b> a metà prezzo.', autogrow: true }),
    code: codeEditor({ mode: 'sql', value: 'select Nome\nfrom Negozio\nwhere Attivo' }),
    files: dropZone({ defaultMessage: 'Trascina qui le foto, o tocca', acceptedFiles: 'image/*' }),
  }),
}) {}
