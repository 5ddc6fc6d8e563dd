import CoreLocation

/// Takes the place of the package for compasses. That one follows the phone's position as long as the launcher is open, and
/// tells nothing to those who don't let it.
@objc(LauncherCompass)
public class LauncherCompass: CAPPlugin, CAPBridgedPlugin, CLLocationManagerDelegate {
    public let identifier = "LauncherCompass"
    public let jsName = "CapgoCompass"
    public let pluginMethods: [CAPPluginMethod] = [
        CAPPluginMethod(name: "getCurrentHeading", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "startListening", returnType: CAPPluginReturnPromise),
        CAPPluginMethod(name: "stopListening", returnType: CAPPluginReturnPromise)
    ]
    private var manager: CLLocationManager?
    /// In seconds, between two events.
    private var interval = 0.0
    private var told = Date.distantPast

    @objc func startListening(_ call: CAPPluginCall) {
        guard CLLocationManager.headingAvailable() else {
            call.reject("compass not supported")
            return
        }
        interval = Double(call.getInt("minInterval") ?? 0) / 1000
        // It tells its news in the thread that has made it.
        DispatchQueue.main.async {
            let manager = CLLocationManager()
            manager.delegate = self
            manager.startUpdatingHeading()
            self.manager = manager
            call.resolve()
        }
    }

    @objc func stopListening(_ call: CAPPluginCall) {
        DispatchQueue.main.async {
            self.manager?.stopUpdatingHeading()
            self.manager = nil
            call.resolve()
        }
    }

    @objc func getCurrentHeading(_ call: CAPPluginCall) {
        DispatchQueue.main.async {
            if let heading = self.manager?.heading {
                call.resolve(["value": heading.magneticHeading])
            } else {
                call.reject("compass not supported")
            }
        }
    }

    public func locationManager(_ manager: CLLocationManager, didUpdateHeading newHeading: CLHeading) {
        guard Date().timeIntervalSince(told) >= interval else { return }
        told = Date()
        notifyListeners("headingChange", data: ["value": newHeading.magneticHeading])
    }
}
