import AuthenticationServices

/// No package tells whether the user's account still holds. The launcher calls this one like any other plugin.
@objc(AppleCredentials)
public class AppleCredentials: CAPPlugin, CAPBridgedPlugin {
    public let identifier = "AppleCredentials"
    public let jsName = "AppleCredentials"
    public let pluginMethods: [CAPPluginMethod] = [
        CAPPluginMethod(name: "getState", returnType: CAPPluginReturnPromise)
    ]

    @objc func getState(_ call: CAPPluginCall) {
        let user = call.getString("user") ?? ""
        ASAuthorizationAppleIDProvider().getCredentialState(forUserID: user) { state, error in
            if let error = error {
                call.reject(error.localizedDescription)
            } else {
                call.resolve(["state": state.rawValue])
            }
        }
    }
}
