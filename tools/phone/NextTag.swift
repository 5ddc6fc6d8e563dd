import CoreNFC

/// An iPhone looks for one tag, and for a further one only when it is told to. The package for tags never tells it, and keeps
/// its session to itself.
@objc(NextTag)
public class NextTag: CAPPlugin, CAPBridgedPlugin {
    public let identifier = "NextTag"
    public let jsName = "NextTag"
    public let pluginMethods: [CAPPluginMethod] = [
        CAPPluginMethod(name: "find", returnType: CAPPluginReturnPromise)
    ]

    @objc func find(_ call: CAPPluginCall) {
        if let package = bridge?.plugin(withName: "CapacitorNfc"),
            let session = Mirror(reflecting: package).descendant("tagReaderSession") as? NFCTagReaderSession {
            session.restartPolling()
        }
        call.resolve()
    }
}
