// Installs the mobile widgets that people use after the first screens: fields, frames of popups, and questions.

import { fieldWidgets } from '../../../common/widgetTable'
import type { Client } from '../../widget'
import { registerRows } from '../kit/tableWidgets'
import { IonAutoComplete } from './autoComplete'
import { asCombo } from './comboBox'
import { IonDateTime } from './dateTime/dateTime'
import { IonInput } from './input'
import { IonModal } from './modal'
import { addQuestions } from './popups/popups'
import * as questions from './popups/questions'
import { IonSelect } from './select'
import { IonCheckbox, IonRadio, IonToggle } from './switches'

export function installFields(client: Client): void {
  registerRows(client, fieldWidgets, {
    IonAutoComplete,
    IonCheckbox,
    IonDateTime,
    IonInput,
    IonModal,
    IonRadio,
    IonSelect,
    IonToggle,
    // The general name of the mobile field, with looks of its own.
    Autocomplete: asCombo(IonAutoComplete),
  })
  addQuestions(client, questions)
}
