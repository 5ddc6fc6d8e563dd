// What the app's screens are written with: a function for each mobile widget.

import { designOf } from '../../design'

// --- Pages ---
export const page = designOf('IonPage')
export const header = designOf('IonHeader')
export const footer = designOf('IonFooter')
export const content = designOf('IonContent')
export const toolbar = designOf('IonToolbar')
export const title = designOf('IonTitle')
export const buttons = designOf('IonButtons')

// --- Buttons ---
export const button = designOf('IonButton')

// --- Texts ---
export const label = designOf('IonLabel')
export const note = designOf('IonNote')
export const text = designOf('IonText')

// --- Grids ---
export const row = designOf('IonRow')
