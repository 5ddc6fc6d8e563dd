// Accounts of the invented town at the stand-ins. Its row in the database names them as a real town names its own; they
// open nothing else.

export const SMS_ACCOUNT = { id: 'AC00000000000000000000000000000001', token: 'demo-sms-token' }
export const SMS_SENDER = '+390000000001'
export const DISPATCH_KEY = 'demo-dispatch-key'
export const CARD_KEYS = { secret: 'sk_test_demo', publishable: 'pk_test_demo' }
