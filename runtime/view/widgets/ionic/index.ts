// The mobile widgets that do more on the application side than a row of the widget table can say.

export { IonAutoComplete } from './autoComplete'
export { IonDateTime } from './dateTime'
export { IonInput } from './input'
export { IonNavController } from './navController'
export { IonSearchbar } from './searchbar'
export { IonSelect } from './select'
