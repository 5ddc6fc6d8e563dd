// The functions with which the app's screens are written, one for each mobile widget.

import { designOf } from '../../design'

// --- Pages ---
export const page = designOf('IonPage')
/**
 * The text is all that ties a function to its widget here, so a class that gets another name needs
 * the new one in this place too.
 */
export const header = designOf('IonHeader')
export const footer = designOf('IonFooter')
export const content = designOf('IonContent')
/**
 * Its class builds on AltContainer instead of a row of the widget table.
 */
export const navController = designOf('IonNavController')
export const navBar = designOf('IonNavBar')
export const toolbar = designOf('IonToolbar')
export const title = designOf('IonTitle')
export const buttons = designOf('IonButtons')
export const spinner = designOf('IonSpinner')

// --- Buttons ---
export const button = designOf('IonButton')

// --- Fields ---
export const input = designOf('IonInput')
export const autoComplete = designOf('IonAutoComplete')
export const select = designOf('IonSelect')
export const dateTime = designOf('IonDateTime')
export const searchbar = designOf('IonSearchbar')

// --- Switches ---
export const checkbox = designOf('IonCheckbox')
export const toggle = designOf('IonToggle')
/**
 * In a radio group the surrounding `list` holds the `value` of the chosen button.
 */
export const radio = designOf('IonRadio')
/**
 * The segment reports the value of the chosen button as input, while a `segmentButton` only
 * carries its own.
 */
export const segment = designOf('IonSegment')
export const segmentButton = designOf('IonSegmentButton')
/**
 * With `dualKnobs` the value is a pair such as { lower: 20, upper: 80 }, otherwise a single
 * number.
 */
export const range = designOf('IonRange')

// --- Texts ---
export const label = designOf('IonLabel')
export const note = designOf('IonNote')
export const text = designOf('IonText')

export const badge = designOf('IonBadge')
export const chip = designOf('IonChip')

// --- Lists ---
export const list = designOf('IonList')
export const item = designOf('IonItem')

export const skeleton = designOf('IonSkeleton')
/** Options behind an item. */
export const swipe = designOf('IonSwipe')

// --- Tabs ---
export const tabs = designOf('IonTabs')
/**
 * `selectedPage` of the tabs counts from 0, so the third tab is 2.
 */
export const tab = designOf('IonTab')

// --- The side menu ---
export const menu = designOf('IonMenu')
/**
 * It reports `exposed` as state, and the application can also ask for it with `isExposed()`.
 */
export const splitPane = designOf('IonSplitPane')

// --- Pictures ---
export const icon = designOf('IonIcon')
export const avatar = designOf('IonAvatar')
export const thumbnail = designOf('IonThumbnail')

// --- Cards ---
export const card = designOf('IonCard')
export const cardSection = designOf('IonCardSection')

// --- Grids ---
export const grid = designOf('IonGrid')
export const row = designOf('IonRow')
export const col = designOf('IonCol')
