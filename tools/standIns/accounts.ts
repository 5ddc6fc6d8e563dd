// The invented town's accounts at the stand-ins. The town's record in the database contains them, as a real town's
// would. They don't work anywhere else.

export const SMS_ACCOUNT = { id: 'AC00000000000000000000000000000001', token: 'demo-sms-token' }
export const SMS_SENDER = '+390000000001'
export const DISPATCH_KEY = 'demo-dispatch-key'
export const CARD_KEYS = { secret: 'sk_test_demo', publishable: 'pk_test_demo' }
